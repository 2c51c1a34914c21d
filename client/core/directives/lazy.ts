import type { ObjectDirective } from 'vue'

const drawing = (inner: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 160 120"><rect width="160" height="120" fill="#f6f2ea"/>${inner}</svg>`)}`

/** Three dots of ink that fade in turn; and a picture with a crack. */
export const loadingPicture = drawing(
  `<style>circle{fill:#157867;opacity:.25;animation:a 1.2s infinite}.b{animation-delay:.2s}.c{animation-delay:.4s}@keyframes a{40%{opacity:1}80%{opacity:.25}}@media(prefers-reduced-motion){circle{animation:none}}</style><circle cx="62" cy="60" r="5"/><circle class="b" cx="80" cy="60" r="5"/><circle class="c" cx="98" cy="60" r="5"/>`,
)
const errorPicture = drawing(
  `<g fill="none" stroke="#b5ab9a" stroke-width="4" stroke-linecap="round" stroke-linejoin="round"><path d="M74 38H56a6 6 0 0 0-6 6v32a6 6 0 0 0 6 6h16l6-14-8-10 8-10zM88 38h16a6 6 0 0 1 6 6v32a6 6 0 0 1-6 6H86l6-14-8-10 8-10z"/></g>`,
)

const attempts = 3

/** What each picture is to show, so that an answer that comes late shows nothing in another's place. */
const wanted = new WeakMap<Element, string>()

async function load(location: string): Promise<string> {
  for (let attempt = 1; attempt <= attempts; attempt++) {
    const picture = new Image()
    picture.src = location
    const loaded = await new Promise((resolve) => {
      picture.addEventListener('load', () => resolve(true))
      picture.addEventListener('error', () => resolve(false))
    })
    if (loaded) return location
  }
  return errorPicture
}

const near = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting } of entries) {
      if (isIntersecting) {
        near.unobserve(target)
        void show(target as HTMLImageElement)
      }
    }
  },
  // Half a window further down than can be seen, in lists that scroll by themselves too.
  { rootMargin: '50%', scrollMargin: '50%' } as IntersectionObserverInit,
)

async function show(image: HTMLImageElement) {
  const location = wanted.get(image)!
  const shown = await load(location)
  if (wanted.get(image) === location) image.src = shown
}

function want(image: HTMLImageElement, location: string) {
  wanted.set(image, location)
  image.src = loadingPicture
  near.observe(image)
}

/** `<img v-lazy="location">` loads its picture when it comes within 1.5 screen heights. */
export const vLazy: ObjectDirective<HTMLImageElement, string> = {
  beforeMount: (image, { value }) => want(image, value),
  updated: (image, { value }) => value === wanted.get(image) || want(image, value),
  unmounted(image) {
    wanted.delete(image)
    near.unobserve(image)
  },
}
