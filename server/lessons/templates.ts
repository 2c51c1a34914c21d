import type { ServerContext } from '../db/context'
import { type Call, done, type Endpoints, members, refuse } from '../http/endpoint'

/** Everybody's own styles. One saved under a title that he used before replaces what it names. */
export function templateEndpoints({ store, tables: { templates } }: ServerContext): Endpoints {
  const getTemplates = ({ user, body }: Call) => templates.where({ Cid: user.ID, Type: Number(body.type) })

  function updateTemplate({ user, body }: Call) {
    const form = { ...templates.fields(body), ID: 0, Cid: user.ID }
    if (!form.Title) refuse('请输入模板标题！')
    const [same] = templates.where({ Cid: user.ID, Type: form.Type, Title: form.Title })
    if (same) templates.update(same.ID, form)
    else templates.insert(form)
    return done()
  }
  return {
    'template/gettemplates': { roles: members, handler: getTemplates },
    'template/updatetemplate': { roles: members, handler: (call) => store.transaction(() => updateTemplate(call)) },
  }
}
