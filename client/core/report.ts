/** Shows messages and questions to the user. `main.ts` plugs in the kit's, so that core imports no widgets. */
export const report = {
  success: (message: string) => console.info(message),
  error: (message: string) => console.error(message),
  ask: async (_question: string, _labels: { yes?: string; no?: string }): Promise<'yes' | 'no' | 'closed'> => 'closed',
}
