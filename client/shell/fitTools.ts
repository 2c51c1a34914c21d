interface Tool {
  label: string
  widest?: string
  pinned?: boolean
}

/** Returns a tool's width in pixels: 12 for each character of its longest label, and at least that of a finger. */
export const toolWidth = ({ label, widest = label }: Tool) => Math.max(44, 12 * widest.length + 12)

/** Returns the tools that fit into `width` pixels: the pinned ones, and of the others as many as possible from the left. */
export function fitTools<T extends Tool>(tools: readonly T[], width: number): T[] {
  let left = tools.reduce((rest, tool) => rest - (tool.pinned ? toolWidth(tool) : 0), width)
  return tools.filter((tool) => tool.pinned || (left -= toolWidth(tool)) >= 0)
}
