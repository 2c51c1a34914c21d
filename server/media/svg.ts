import { refuse } from '../http/endpoint'

/*
 * An uploaded SVG is read token by token and rewritten from an allowlist, so that no parser can understand the result
 * differently. Scripts, event handlers, links, foreign content and external references are dropped. What a link
 * encloses stays. Entities and styles that can't be kept are refused, because the drawing would lose its colours.
 */

const allowedElements = new Set(
  `svg g defs symbol use switch title desc metadata style path rect circle ellipse line polyline polygon text tspan textPath image
  marker mask pattern clipPath linearGradient radialGradient stop view filter animate animateMotion animateTransform mpath
  feBlend feColorMatrix feComponentTransfer feComposite feConvolveMatrix feDiffuseLighting feDisplacementMap feDistantLight
  feDropShadow feFlood feFuncA feFuncB feFuncG feFuncR feGaussianBlur feImage feMerge feMergeNode feMorphology feOffset
  fePointLight feSpecularLighting feSpotLight feTile feTurbulence`.split(/\s+/),
)
const namespaces = 'xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"'

const token =
  /<!--[^]*?-->|<\?[^]*?\?>|(<!DOCTYPE(?:[^[>]|\[[^]*?\]\s*(?=>))*>)|<!\[CDATA\[([^]*?)\]\]>|<\/([\w:.-]+)\s*>|<([\w:.-]+)((?:\s+[\w:.-]+\s*=\s*(?:"[^"<]*"|'[^'<]*'))*)\s*(\/?)>|([^<]+)/y
const attribute = /([\w:.-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g

/** Matches a comment, or the declaration of an internal general entity whose value has no markup. */
const entityDeclaration = /<!--[^]*?(?:-->|$)|<!ENTITY\s+([^\s<%]+)\s+(?:"([^"<]*)"|'([^'<]*)')\s*>/g
const entityReference = /&(?:#x([\da-f]{1,6})|#(\d{1,7})|([^\s&#;]+));/gi
/** The limit for the text that all entity references of a file stand for. */
const maxExpandedLength = 2 ** 21

const character = (code: number) => (code > 31 && code <= 0x10ffff ? String.fromCodePoint(code) : ' ')

/** Returns the function that decodes a file's entities. Those of its DOCTYPE must be plain text and not refer to each other. */
function entityDecoder(doctype: string) {
  const entities = new Map(Object.entries({ lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" }))
  let expandedLength = 0

  function expand(name: string) {
    const value = entities.get(name) ?? refuse('SVG 含有无法读取的实体（ENTITY），请换成PNG格式！')
    expandedLength += value.length
    return expandedLength > maxExpandedLength ? refuse('SVG 的实体（ENTITY）展开后太大，请换成PNG格式！') : value
  }
  const decode = (text: string) =>
    text.replace(entityReference, (_, hex?: string, digits?: string, name?: string) =>
      name ? expand(name) : character(hex ? parseInt(hex, 16) : Number(digits)),
    )

  for (const [, name, quoted, single] of doctype.matchAll(entityDeclaration)) {
    const value = quoted ?? single ?? ''
    if (name && !entities.has(name) && !/&(?!#|(lt|gt|amp|quot|apos);)/.test(value)) entities.set(name, decode(value))
  }
  return decode
}

const escapeXml = (text: string) =>
  text.replace(/[<>&"]/g, (sign) => `&${{ '<': 'lt', '>': 'gt', '&': 'amp', '"': 'quot' }[sign]};`)

const cssEscape = /\\(?:([\da-f]{1,6})(?:\r\n|\s)?|([^]))/gi
/** Decodes the escapes that could spell a keyword. Any other becomes `_`, so that `url(\22#a)` is not read as quoted. */
const unescapeKeywords = (css: string) =>
  css.replace(cssEscape, (_, hex?: string, literal?: string) =>
    (literal ?? character(parseInt(hex!, 16))).replace(/[^a-z-]/i, '_'),
  )
/** Styles may refer only to elements of the same SVG. */
const isHarmlessStyle = (css: string) => !/@import|image-set|url\((?![ \t\r\n]*["']?#)/i.test(unescapeKeywords(css))
function checkStyle(css: string) {
  if (!isHarmlessStyle(css)) refuse('SVG 的样式引用了其他文件，请换成PNG格式！')
}
/** Drawing programs put their fonts at the top of a style sheet. Without these rules its colours can stay. */
const withoutFonts = (css: string) =>
  css.replace(/@import(\s*(url\([^()]*\)|"[^"]*"|'[^']*'))?[^;@]*;|@font-face\s*\{[^{}]*\}/gi, '')
const isInnerReference = (address: string) => /^(#|data:image\/(png|jpe?g|gif|webp);base64,)/i.test(address)

function isAllowedAttribute(name: string, value: string) {
  if (name === 'href' || name === 'xlink:href') return isInnerReference(value)
  if (name === 'xml:space') return true
  if (name.includes(':') || name === 'xmlns' || /^on/i.test(name)) return false
  // An animation could put back what was taken out.
  if (name === 'attributeName') return !/^(on|.*href$)/i.test(value)
  return isHarmlessStyle(value)
}

function sanitizeAttributes(text: string, decodeEntities: (text: string) => string) {
  const allowed: string[] = []
  for (const [, name, quoted, single] of text.matchAll(attribute)) {
    const value = decodeEntities(quoted ?? single ?? '')
    if (name === 'style') checkStyle(value)
    if (isAllowedAttribute(name!, value)) allowed.push(` ${name}="${escapeXml(value)}"`)
  }
  return allowed.join('')
}

/** Returns the name under which an element is written. A link becomes a plain group, which in a text is a `tspan`. */
const writtenName = (name: string, parent = '') =>
  name !== 'a' ? name : ['text', 'tspan', 'textPath'].includes(parent) ? 'tspan' : 'g'

/** The limit for tags and texts, and for entities and escapes. More would block other requests for over a fifth of a second. */
const maxTokens = 100_000

/** Returns the SVG without anything harmful, or undefined if the source is not one well-formed SVG. */
export function sanitizeSvg(source: string): string | undefined {
  if (source.split(/[&\\]|<!ENTITY/, maxTokens).length === maxTokens) return undefined
  // Some programs write every element with the prefix of the namespace.
  const text = source.replace(/^\uFEFF/, '').replace(/(<\/?)svg:/g, '$1')
  const openTags: string[] = []
  let output = ''
  /** the nesting depth inside an element that is dropped */
  let skipDepth = 0
  let style = ''
  let tokenCount = 0
  let decodeEntities = entityDecoder('')
  token.lastIndex = 0
  while (token.lastIndex < text.length) {
    const match = token.exec(text)
    if (!match || ++tokenCount > maxTokens) return undefined
    const [, doctype, cdata, closing, opening, attributes = '', selfClosing, plain] = match
    if (doctype && !output) decodeEntities = entityDecoder(doctype)
    else if (opening) {
      if (!openTags.length && (output || opening !== 'svg')) return undefined
      const name = writtenName(opening, openTags.at(-1))
      const isSkipped = skipDepth > 0 || !allowedElements.has(name)
      if (!isSkipped)
        output += `<${name}${openTags.length ? '' : ` ${namespaces}`}${sanitizeAttributes(attributes, decodeEntities)}${selfClosing ? '/>' : '>'}`
      if (selfClosing) continue
      openTags.push(opening)
      if (isSkipped) skipDepth++
    } else if (closing) {
      if (openTags.pop() !== closing) return undefined
      if (skipDepth) skipDepth--
      else {
        if (closing === 'style') {
          const css = withoutFonts(style)
          checkStyle(css)
          output += escapeXml(css)
          style = ''
        }
        output += `</${writtenName(closing, openTags.at(-1))}>`
      }
    } else if ((cdata ?? plain) && !skipDepth && openTags.length) {
      const content = cdata ?? decodeEntities(plain!)
      if (openTags.at(-1) === 'style') style += content
      else output += escapeXml(content)
    }
  }
  return output && !openTags.length ? output : undefined
}
