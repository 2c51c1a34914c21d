import { nextTick, watch } from 'vue'
import type { Router } from 'vue-router'
import { isAnswering } from '../core/api/connection'
import { common } from '../core/common'
import { findOffer } from '../core/leftWork'
import { showsLessonFile } from '../core/lessonSource'
import { loadCode } from '../core/loadCode'
import { start } from '../core/start'
import { isUnsaved } from '../core/unsaved'
import { ask } from '../kit/messages'

const retryMs = 3000
const withoutServer = '/offlinefile?unreachable'

/** Starts the client, and offers each user what he had left. Until the server can be reached, lesson files can be opened. */
export async function startApp(router: Router) {
  const wanted = location.hash.slice(1) || '/'
  if (!(await start())) {
    await router.push(withoutServer)
    // Whoever types something there is not disturbed.
    do await new Promise((resolve) => setTimeout(resolve, retryMs))
    while (isUnsaved('screen') || !(await isAnswering()) || !(await start()))
    const { lessons } = await loadCode(() => import('../offline/store'))
    const isFree = router.currentRoute.value.fullPath === withoutServer && !lessons.value.length
    // A lesson file that was played is gone.
    if (isFree) await router.replace(showsLessonFile(router.resolve(wanted)) ? '/offlinefile' : wanted)
  }
  watch(
    () => common.userID,
    (user, before) => {
      // Who signs out leaves, and the next page asks.
      if (user || !before) offerLeftWork(router).catch(console.error)
    },
    { immediate: true },
  )
}

/** Offers to go on with what was unsaved when a page was closed. */
async function offerLeftWork(router: Router) {
  // The screen in the address may lead to another one first.
  await router.isReady()
  const left = await findOffer()
  if (!left || (await ask(`上次${left.name}还没有保存，要接着做吗？`, { yes: '接着做', no: '以后再说' })) !== 'yes') return
  const { path, query } = router.resolve(left.path)
  if (!showsLessonFile({ query })) return void router.push(left.path)
  // The list opens the lesson files again. A lesson may get another ID there.
  await router.push('/offlinefile')
  await nextTick()
  const { lessons, placeOf, resuming } = await loadCode(() => import('../offline/store'))
  await resuming.lessons
  const lesson = lessons.value.find((open) => placeOf(open) === left.place)
  if (lesson) await router.push({ path, query: { ...query, lid: lesson.ID } })
}
