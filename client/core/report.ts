/** How outcomes are told to the user; the window sets both, so that what lies below it needs no widgets. */
export const report = {
  success: (message: string) => console.info(message),
  error: (message: string) => console.error(message),
}
