import { pathToFileURL } from 'node:url'
import { css, outline } from '../client/play/styles'
import { fontFamily } from '../records/fonts'
import type { Fixture } from './main'

/** A text and its place, in percent of the window's width. */
export interface BareText {
  Title: string
  Left0: number
  Top0: number
}

/**
 * Opens a page on which Vue replaces the same texts, as plain boxes, at every click, and the film beside them if there is one.
 * They look the same too, because the reader's outline and its web font of 250 subsets take their time whoever renders them.
 */
export async function openBarePage({ browser }: Fixture, pages: readonly BareText[][], film = '') {
  const page = await browser.newPage()
  await page.goto(pathToFileURL('node_modules/lxgw-wenkai-screen-web/lxgwwenkaigbscreen/result.min.css').href)
  const look = css({ fontFamily: fontFamily(''), ...outline('#fff', 1) })
  await page.setContent(`<link rel="stylesheet" href="result.min.css"><body style="${look}">`)
  await page.addScriptTag({ path: 'node_modules/vue/dist/vue.runtime.global.prod.js' })
  await page.evaluate(`{
    const { createApp, h, ref } = Vue, shown = ref(0), pages = ${JSON.stringify(pages)}, src = ${JSON.stringify(film)}
    const box = ({ Title, Left0, Top0 }) => h('div', { style: 'position:absolute;font-size:19px;left:' + Left0 + 'vw;top:' + Top0 + 'vw' }, Title)
    createApp(() => [
      h('button', { 'aria-label': '下一页', onClick: () => shown.value++ }),
      h('button', { 'aria-label': '上一页', onClick: () => shown.value-- }),
      h('div', { key: shown.value }, [src && h('video', { src }), ...pages[shown.value].map(box)]),
    ]).mount(document.body)
  }`)
  return page
}
