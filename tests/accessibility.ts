import { AxeBuilder } from '@axe-core/playwright'
import { expect, type Page } from '@playwright/test'

/** Expects that axe-core finds nothing critical or serious on the screen as it is now, open dialogs included. */
export async function expectAccessible(page: Page) {
  // Colours are measured once everything has faded in. Passing messages are left out.
  await page.waitForFunction(() => !document.querySelector('[class*="-enter-active"], [class*="-leave-active"]'))
  await page.evaluate(() =>
    Promise.allSettled(document.getAnimations().map((animation) => animation instanceof CSSTransition && animation.finished)),
  )
  const { violations } = await new AxeBuilder({ page }).setLegacyMode().exclude('.el-message').analyze()
  const findings = violations
    .filter(({ impact }) => impact === 'critical' || impact === 'serious')
    .flatMap(({ id, nodes }) => nodes.map(({ html, any }) => `${id}: ${html.slice(0, 200)} ${any[0]?.message ?? ''}`))
  expect(findings).toEqual([])
}
