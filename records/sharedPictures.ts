/*
 * A picture that several places of a lesson show is embedded in the lesson's file only once. The other places name its file
 * too, but have no content, and link to the place that has it.
 */

/** Returns whether a file has a name of the server's making. Files called `temp…` were never there. */
export const isOnServer = (name: unknown) => typeof name === 'string' && name !== '' && !name.startsWith('temp')

/** The fields of the picture slots that pages, elements and lessons have. A preview has no link of its own. */
export const sharedFiles = ['', '0', '1'].flatMap((slot) => [
  { name: `Picfilename${slot}`, content: `Picfilecontent${slot}`, id: `Picid${slot}`, link: `Piclinkid${slot}` },
  { name: `Picfilename${slot}_0`, content: `Picfilecontent${slot}_0`, id: `Picid${slot}`, link: undefined },
])

/** Returns a function that takes the pictures out of a lesson's records that an earlier one has embedded. */
export function withoutRepetitions() {
  const embedded = new Map<unknown, { picture: unknown; ID: unknown }>()
  return (record: object) => {
    const fields = { ...record } as Record<string, unknown>
    for (const { name, content, id, link } of sharedFiles) {
      const [file, picture] = [fields[name], fields[content]]
      if (!picture || !isOnServer(file)) continue
      const first = embedded.get(file)
      if (!first) embedded.set(file, { picture, ID: fields[id] })
      else if (first.picture === picture && first.ID) Object.assign(fields, { [content]: '', ...(link && { [link]: first.ID }) })
    }
    return fields
  }
}
