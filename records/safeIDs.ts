/** Matches a field that holds an ID, or a text with IDs, and its value as it is written in JSON. */
const idField = /("(?:\w*id[s\d]?|result)"\s*:\s*)("[^"\\]*(?:\\.[^"\\]*)*"|\d+)/gis

/** Matches a whole number of 16 digits or more, but not the digits of a fraction or in base64. */
const longInteger = /(?<![\w.+/])\d{16,25}(?![\w.+/])/g

/**
 * Returns JSON with IDs that JavaScript can tell apart. Some programs number their records beyond its safe integers, where
 * neighbours would become one. The same ID becomes the same number everywhere.
 */
export const withSafeIDs = (json: string) =>
  /\d{16}/.test(json)
    ? json.replace(
        idField,
        (_, name: string, value: string) =>
          name + value.replace(longInteger, (id) => String(BigInt(id) % BigInt(Number.MAX_SAFE_INTEGER))),
      )
    : json
