import type { Body } from '../../records/record'
import type { Template } from '../../records/template'
import type { ServerContext } from '../db/context'
import { type Call, done, type Endpoints, members, refuse, transactional } from '../http/endpoint'
import type { Keys } from '../http/values'

/** Endpoints for a user's own style templates. Saving under an existing title overwrites the fields that the request sends. */
export function templateEndpoints(context: ServerContext): Endpoints {
  const { templates } = context.tables

  const getTemplates = ({ user, body }: Call<Keys<'type'>>) => templates.where({ Cid: user.ID, Type: Number(body.type) })

  function updateTemplate({ user, body }: Call<Body<Template>>) {
    const form = { ...templates.fields(body), ID: 0, Cid: user.ID }
    if (!form.Title) refuse('请输入模板标题！')
    const [existing] = templates.where({ Cid: user.ID, Type: form.Type, Title: form.Title })
    if (existing) templates.update(existing.ID, form)
    else templates.insert(form)
    return done()
  }
  return {
    'template/gettemplates': { roles: members, handler: getTemplates },
    'template/updatetemplate': transactional(context, members, updateTemplate),
  }
}
