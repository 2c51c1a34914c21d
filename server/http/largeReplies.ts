// Two ways for a handler to return much JSON without holding up everybody else.
import { pipeline, Readable } from 'node:stream'
import { createGunzip, createGzip, gzipSync } from 'node:zlib'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { clamp } from '../../records/clamp'
import { currentSender } from './turns'
import { int, type Keys } from './values'

export const acceptsGzip = (request: FastifyRequest) => String(request.headers['accept-encoding']).includes('gzip')

/** A reply that writes its own JSON. */
export abstract class LargeReply {
  protected abstract content(gzip: boolean): Buffer | Readable

  /** Sets the headers and returns the payload. */
  payloadFor(reply: FastifyReply) {
    const gzip = acceptsGzip(reply.request)
    reply.type('application/json; charset=utf-8')
    if (gzip) reply.header('Content-Encoding', 'gzip')
    return this.content(gzip)
  }
}

/** So many characters are compressed at once, within milliseconds. A stream serves others after each part, which may take long. */
const maxLengthAtOnce = 2 ** 20

/** JSON that is serialized and compressed once, and sent many times. */
export class CompressedJson extends LargeReply {
  private constructor(private readonly bytes: Buffer) {
    super()
  }

  /** Compresses the parts of a JSON text. To join them first would take long for a large lesson. */
  static async of(parts: readonly string[]) {
    const length = parts.reduce((sum, part) => sum + part.length, 0)
    if (length < maxLengthAtOnce) return new CompressedJson(gzipSync(parts.join(''), { level: 1 }))
    const compressed: Buffer[] = []
    const gzip = Readable.from(parts, { objectMode: false }).pipe(createGzip({ level: 1 }))
    for await (const bytes of gzip) compressed.push(bytes)
    return new CompressedJson(Buffer.concat(compressed))
  }

  get size() {
    return this.bytes.length
  }

  protected content(isGzipAccepted: boolean) {
    return isGzipAccepted ? this.bytes : pipeline(Readable.from([this.bytes]), createGunzip(), () => undefined)
  }
}

/**
 * Reading this many rows takes about ten milliseconds: lessons are large, accounts and requests small. The texts on one lesson's
 * pages may have millions of characters.
 */
export const batchSizes = { wholeLessons: 1, largeRows: 100, smallRows: 400 }

/** A list that is read and sent in batches, with other requests answered in between. With a page size it is a `ListPage`. */
export class BatchedList extends LargeReply {
  private readonly sender = currentSender()
  private readonly enclosing: readonly [string, string] = ['', '']

  constructor(
    private readonly ids: readonly number[],
    private readonly read: (ids: number[], isFirst: boolean) => object[] | Promise<object[]>,
    private readonly batchSize = batchSizes.largeRows,
    { page, size }: Keys<'page' | 'size'> = {},
  ) {
    super()
    const rows = Math.max(0, int(size))
    if (!rows) return
    // Instead of a page that the list no longer has, its last one is sent.
    const last = Math.max(1, Math.ceil(ids.length / rows))
    const end = clamp(int(page), 1, last) * rows
    this.ids = ids.slice(end - rows, end)
    this.enclosing = [`{"total":${ids.length},"rows":`, '}']
  }

  private async *json() {
    const [start, end] = this.enclosing
    let isFirst = true
    for (let at = 0; at < this.ids.length; at += this.batchSize) {
      const batch = this.ids.slice(at, at + this.batchSize)
      const rows = await this.sender.turns.take(() => this.read(batch, isFirst))
      if (!rows.length) continue
      yield (isFirst ? `${start}[` : ',') + JSON.stringify(rows).slice(1, -1)
      isFirst = false
    }
    yield (isFirst ? `${start}[]` : ']') + end
  }

  protected content(gzip: boolean) {
    const json = Readable.from(this.json(), { objectMode: false })
    // An error destroys the last stream too, and is reported from there.
    return gzip ? pipeline(json, createGzip({ level: 1 }), () => undefined) : json
  }
}
