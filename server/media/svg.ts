/*
 * An SVG from outside is read token by token and written anew from what is known to be harmless, so no reader can
 * understand the result differently. Scripts, event handlers, links, foreign content and outside references are gone.
 */

const elements = new Set(
  `svg g defs symbol use switch title desc metadata style path rect circle ellipse line polyline polygon text tspan textPath image
  marker mask pattern clipPath linearGradient radialGradient stop view filter animate animateMotion animateTransform mpath
  feBlend feColorMatrix feComponentTransfer feComposite feConvolveMatrix feDiffuseLighting feDisplacementMap feDistantLight
  feDropShadow feFlood feFuncA feFuncB feFuncG feFuncR feGaussianBlur feImage feMerge feMergeNode feMorphology feOffset
  fePointLight feSpecularLighting feSpotLight feTile feTurbulence`.split(/\s+/),
)
const namespaces = 'xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"'

const token =
  /<!--[^]*?-->|<\?[^]*?\?>|<!DOCTYPE(?:[^[>]|\[[^]*?\]\s*(?=>))*>|<!\[CDATA\[([^]*?)\]\]>|<\/([\w:.-]+)\s*>|<([\w:.-]+)((?:\s+[\w:.-]+\s*=\s*(?:"[^"<]*"|'[^'<]*'))*)\s*(\/?)>|([^<]+)/y
const attribute = /([\w:.-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g

const named: Record<string, string> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" }
/** Entities that the file defines itself stand for nothing. */
const decode = (text: string) =>
  text.replace(/&(?:#x([\da-f]{1,6})|#(\d{1,7})|(\w+));/gi, (_, hex?: string, digits?: string, name?: string) =>
    name ? (named[name] ?? '') : character(hex ? parseInt(hex, 16) : Number(digits)),
  )
const character = (code: number) => (code > 31 && code <= 0x10ffff ? String.fromCodePoint(code) : ' ')
const encode = (text: string) => text.replace(/[<>&"]/g, (sign) => `&${{ '<': 'lt', '>': 'gt', '&': 'amp', '"': 'quot' }[sign]};`)

/** Styles may refer to parts of the same drawing only. */
const isHarmlessStyle = (css: string) => !/\\|@import|image-set/i.test(css) && !/url\((?!\s*["']?#)/i.test(css)
const isInnerReference = (address: string) => /^(#|data:image\/(png|jpe?g|gif|webp);base64,)/i.test(address)

function keeps(name: string, value: string) {
  if (name === 'href' || name === 'xlink:href') return isInnerReference(value)
  if (name === 'xml:space') return true
  if (name.includes(':') || name === 'xmlns' || /^on/i.test(name)) return false
  // An animation could put back what was taken out.
  if (name === 'attributeName') return !/^(on|.*href$)/i.test(value)
  return isHarmlessStyle(value)
}

function attributesOf(text: string) {
  const kept: string[] = []
  for (const [, name, quoted, single] of text.matchAll(attribute)) {
    const value = decode(quoted ?? single ?? '')
    if (keeps(name!, value)) kept.push(` ${name}="${encode(value)}"`)
  }
  return kept.join('')
}

/** Tags and texts of one drawing, or entities: reading more would keep others waiting for longer than a fifth of a second. */
const mostTokens = 100_000

/** Answers the harmless rest of a drawing, or undefined where it isn't one whole SVG. */
export function cleanSvg(source: string): string | undefined {
  if (source.split('&', mostTokens).length === mostTokens) return undefined
  const text = source.replace(/^\uFEFF/, '')
  const open: string[] = []
  let written = ''
  /** how deep we are in something that is left out */
  let skipped = 0
  let style = ''
  let read = 0
  token.lastIndex = 0
  while (token.lastIndex < text.length) {
    const found = token.exec(text)
    if (!found || ++read > mostTokens) return undefined
    const [, cdata, closing, opening, attributes = '', alone, plain] = found
    if (opening) {
      if (!open.length && (written || opening !== 'svg')) return undefined
      const leftOut = skipped > 0 || !elements.has(opening)
      if (!leftOut) written += `<${opening}${open.length ? '' : ` ${namespaces}`}${attributesOf(attributes)}${alone ? '/>' : '>'}`
      if (alone) continue
      open.push(opening)
      if (leftOut) skipped++
    } else if (closing) {
      if (open.pop() !== closing) return undefined
      if (skipped) skipped--
      else {
        if (closing === 'style' && isHarmlessStyle(style)) written += encode(style)
        if (closing === 'style') style = ''
        written += `</${closing}>`
      }
    } else if ((cdata ?? plain) && !skipped && open.length) {
      const content = cdata ?? decode(plain!)
      if (open.at(-1) === 'style') style += content
      else written += encode(content)
    }
  }
  return written && !open.length ? written : undefined
}
