/**
 * Returns whether the browser plays a sound. Its player reads only the beginning; decoded whole, a story of 40 minutes would
 * fill the memory.
 */
export function canPlay(file: Blob): Promise<boolean> {
  const player = new Audio()
  const url = URL.createObjectURL(file)
  return new Promise<boolean>((resolve) => {
    player.addEventListener('loadedmetadata', () => resolve(true))
    player.addEventListener('error', () => resolve(false))
    player.preload = 'metadata'
    player.src = url
  }).finally(() => {
    player.removeAttribute('src')
    URL.revokeObjectURL(url)
  })
}
