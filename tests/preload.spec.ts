import { displays } from '../records/item0'
import { createLesson, element, lessonPage, picture, sound } from './reader/lessons'
import { expect, test } from './start'

test('preloaded sounds and pictures work when the line is cut', async ({ page, context, post, signIn }) => {
  const second = element({ Txtpic: displays.picture, Picfilecontent: picture('二'), Aufilecontent: sound(0.3) })
  const elements = [element({ Title: '第一页' }), element({ Title: '第二页' }), element({ Title: '第三页' }), second]
  const id = await createLesson(post, { itemvs: elements.map((each) => lessonPage({ elements: [each] })) })
  const { itemvs } = await post('author', 'lesson/getlesson', { body: { id } })
  const files: string[] = [itemvs[3].itemvs[0].Picfilename, itemvs[3].itemvs[0].Aufilename]
  const loaded = files.map(async (file) => (await page.waitForResponse((response) => response.url().endsWith(file))).finished())
  await signIn('author', `/#/showlessonread?lid=${id}`)
  await Promise.all(loaded)

  await context.setOffline(true)
  const outcome = await page.evaluate(async ([pictureUrl, soundUrl]) => {
    const image = Object.assign(new Image(), { crossOrigin: 'anonymous', src: pictureUrl })
    const audio = new Audio(soundUrl)
    const heard = new Promise<Event>((resolve) =>
      ['canplaythrough', 'error'].forEach((type) => audio.addEventListener(type, resolve)),
    )
    await image.decode()
    return (await heard).type
  }, files)
  expect(outcome).toBe('canplaythrough')
})
