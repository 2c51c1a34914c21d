// The rule of `contains` in records/search.ts for SQL. SQLite's own LIKE and lower() know only A to Z, and a function of ours would
// take several times as long as GLOB, which accepts alternatives for each character.

/** SQLite refuses longer patterns. */
const maxLength = 1000

/** Greek has two small letters for one capital. */
const sigmas = 'Σσς'

function eitherCase(character: string): string {
  if (sigmas.includes(character)) return `[${sigmas}]`
  const cases = new Set([character, character.toLowerCase(), character.toUpperCase()])
  // A few letters, such as ß, have a pair of letters as their capital.
  const letters = [...cases].filter((letter) => [...letter].length === 1)
  return letters.length > 1 || '*?['.includes(character) ? `[${letters.join('')}]` : character
}

/** Returns the pattern of the fields that contain a text: `Title GLOB @title`, with `{ title: containing('apple') }`. */
export const containing = (typed: string) => `*${[...typed.trim()].slice(0, maxLength).map(eitherCase).join('')}*`
