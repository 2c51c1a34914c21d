import type { House } from '../house'
import { type Call, done, type Endpoints, members, refuse } from '../endpoint'

/** Everybody's own styles. One saved under a title that he used before replaces what it names. */
export function templateEndpoints({ store, tables: { templates } }: House): Endpoints {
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
    'template/gettemplates': { roles: members, answer: getTemplates },
    'template/updatetemplate': { roles: members, answer: (call) => store.whole(() => updateTemplate(call)) },
  }
}
