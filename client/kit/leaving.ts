import { onBeforeRouteLeave } from 'vue-router'

/** Asks `mayLeave` before the user leaves the screen, also with the browser's back button. */
export const beforeLeaving = (mayLeave: () => boolean | Promise<boolean>) =>
  onBeforeRouteLeave(async () => {
    // After the back button the event of the new address is still to come. It would close a question.
    await new Promise((resolve) => setTimeout(resolve))
    return mayLeave()
  })
