/** Shows messages to the user. `main.ts` plugs in the kit's notifications, so that core imports no widgets. */
export const report = {
  success: (message: string) => console.info(message),
  error: (message: string) => console.error(message),
}
