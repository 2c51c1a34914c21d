import type { ObjectDirective } from 'vue'
import { nextTry } from '../files/brokenPictures'

const placeholder = (inner: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 160 120"><rect width="160" height="120" fill="#f6f2ea"/>${inner}</svg>`)}`

/** The placeholders: three fading dots while a picture loads, and a cracked picture when it fails. */
export const loadingPicture = placeholder(
  `<style>circle{fill:#157867;opacity:.25;animation:a 1.2s infinite}.b{animation-delay:.2s}.c{animation-delay:.4s}@keyframes a{40%{opacity:1}80%{opacity:.25}}@media(prefers-reduced-motion){circle{animation:none}}</style><circle cx="62" cy="60" r="5"/><circle class="b" cx="80" cy="60" r="5"/><circle class="c" cx="98" cy="60" r="5"/>`,
)
const errorPicture = placeholder(
  `<g fill="none" stroke="#b5ab9a" stroke-width="4" stroke-linecap="round" stroke-linejoin="round"><path d="M74 38H56a6 6 0 0 0-6 6v32a6 6 0 0 0 6 6h16l6-14-8-10 8-10zM88 38h16a6 6 0 0 1 6 6v32a6 6 0 0 1-6 6H86l6-14-8-10 8-10z"/></g>`,
)

/** After so many tries the failure is shown. The picture still comes when the network is back. */
const triesUntilShown = 3

/** The latest source requested for each image, so that a late load never replaces a newer one. */
const requestedSources = new WeakMap<Element, string>()

async function isLoaded(location: string): Promise<boolean> {
  const picture = new Image()
  picture.src = location
  return new Promise((resolve) => {
    picture.addEventListener('load', () => resolve(true))
    picture.addEventListener('error', () => resolve(false))
  })
}

const viewportObserver = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting } of entries) {
      if (isIntersecting) {
        viewportObserver.unobserve(target)
        void loadInto(target as HTMLImageElement)
      }
    }
  },
  // Loading starts half a window ahead of the viewport, also in lists that scroll by themselves.
  { rootMargin: '50%', scrollMargin: '50%' } as IntersectionObserverInit,
)

async function loadInto(image: HTMLImageElement) {
  const location = requestedSources.get(image)!
  const isRequested = () => requestedSources.get(image) === location
  for (let tries = 1; isRequested(); tries++) {
    const loaded = await isLoaded(location)
    if (isRequested() && (loaded || tries === triesUntilShown)) image.src = loaded ? location : errorPicture
    if (loaded) return
    await nextTry(tries)
  }
}

function loadWhenNear(image: HTMLImageElement, location: string) {
  requestedSources.set(image, location)
  image.src = loadingPicture
  viewportObserver.observe(image)
}

/** `<img v-lazy="location">` loads its picture when it comes within 1.5 screen heights. */
export const vLazy: ObjectDirective<HTMLImageElement, string> = {
  beforeMount: (image, { value }) => loadWhenNear(image, value),
  updated: (image, { value }) => value === requestedSources.get(image) || loadWhenNear(image, value),
  unmounted(image) {
    requestedSources.delete(image)
    viewportObserver.unobserve(image)
  },
}
