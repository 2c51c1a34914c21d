/** A colour as the picker takes it apart: "#rrggbb", and its opacity in percent. */
export interface Colour {
  hex: string
  opacity: number
}

const hexByte = (n: number) => Math.round(n).toString(16).padStart(2, '0')

/** Reads "#rgb", "#rrggbb", "#rrggbbaa", "rgb(…)" and "rgba(…)"; anything else is no colour. */
export function readColour(text: string | null | undefined): Colour | undefined {
  const hex = /^#([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.exec(text ?? '')?.[1]?.toLowerCase()
  if (hex) {
    const full = hex.length === 3 ? hex.replace(/./g, '$&$&') : hex
    return { hex: `#${full.slice(0, 6)}`, opacity: Math.round(Number.parseInt(full.slice(6) || 'ff', 16) / 2.55) }
  }
  const [red, green, blue, alpha = 1] = (/^rgba?\(([^)]+)\)$/.exec(text ?? '')?.[1] ?? '').split(',').map(Number)
  if (blue === undefined) return undefined
  return { hex: `#${hexByte(red!)}${hexByte(green!)}${hexByte(blue)}`, opacity: Math.round(alpha * 100) }
}

/** Returns the colour as records store it: "rgba(r, g, b, a)". */
export function writeColour({ hex, opacity }: Colour): string {
  const [red, green, blue] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16))
  return `rgba(${red}, ${green}, ${blue}, ${opacity / 100})`
}
