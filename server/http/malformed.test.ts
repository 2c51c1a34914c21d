import { afterAll, expect, test, vi } from 'vitest'
import type { ApiRequest } from '../testing/callApi'
import type { Rights } from '../testing/rights'
import { startTestServer } from '../testing/testServer'

const tables = import.meta.glob<Rights>('../**/*.rights.ts', { eager: true, import: 'default' })
const rights: Rights = Object.assign({}, ...Object.values(tables))
const { address, context, people, call, close } = await startTestServer()
afterAll(close)
const { administrator, author } = people

const oddValues = [{ a: 1 }, [{ toString: 1 }], [null, 1], true]
const commonKeys = ['id', 'title', 'content', 'ltitle']

/** Yields a sound request with its whole body, and then each of its values, replaced by something that no form sends. */
function* malformed({ body, query }: ApiRequest): Generator<ApiRequest> {
  const fields = body && !Array.isArray(body) ? (body as object) : {}
  for (const odd of oddValues) {
    yield { query, body: odd }
    for (const key of new Set([...Object.keys(fields), ...commonKeys])) yield { query, body: { ...fields, [key]: odd } }
  }
}

test('no malformed request counts as a failure of the server', { timeout: 120_000 }, async () => {
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  for (const [endpoint, [, , , , request]] of Object.entries(rights)) {
    context.store.db.exec('BEGIN')
    const sound = request?.({ context, owner: author }) ?? {}
    for (const odd of malformed(sound)) await call(administrator, endpoint, odd)
    context.store.db.exec('ROLLBACK')
  }
  expect(logged.mock.calls.map(([text]) => String(text).split('\n', 2).join())).toEqual([])
})

test.each([
  ['no boundary', 'multipart/form-data', 'x'],
  [
    'a part that never ends',
    'multipart/form-data; boundary=b',
    '--b\r\nContent-Disposition: form-data; name="file"; filename="a"\r\n\r\nx',
  ],
  ['a broken header', 'multipart/form-data; boundary=b', '--b\r\nnonsense'],
  ['nothing', 'multipart/form-data; boundary=b', ''],
])('a form with %s is refused', async (_, type, body) => {
  const headers = { 'Content-Type': type, Token: author.Token!, ID: String(author.ID) }
  const response = await fetch(`${address}/au/uploadaudios`, { method: 'POST', headers, body })
  expect(await response.json()).toMatchObject({ code: 1 })
})

test.each([{ realname: { a: 1 } }, { realname: '长'.repeat(101) }, { address: '长'.repeat(201) }])(
  'an account takes neither an object nor a long text as its name or address (%#)',
  async (body) => expect(await call(author, 'user/updateuser', { body: { id: author.ID, ...body } })).toMatchObject({ code: 1 }),
)

test.each([
  ['dept/insertdept', 'vercode'],
  ['dept/insertdept', 'content'],
  ['share/insertshare', 'content'],
  ['timbre/inserttimbre', 'content'],
  ['cartoon/insertcartoon', 'content'],
  ['whiteboard/insertwhiteboard', 'content'],
] as const)('%s refuses a long %s', async (endpoint, key) => {
  const { body, query } = rights[endpoint]![4]!({ context, owner: author })
  const reply = await call(author, endpoint, { query, body: { ...(body as object), [key]: '长'.repeat(2001) } })
  expect(reply).toMatchObject({ code: 1, msg: expect.stringContaining('内容太长') })
})
