import type { Body } from '../../../records/record'
import type { Template } from '../../../records/template'
import { list, write } from './http'

export const getTemplateList = (body: { cid: number; type: number }) =>
  list<Template>('template/gettemplates', body, undefined, { silent: true })
/** Saves under the user, kind and title: a new template, or over the one that is there. */
export const updateTemplate = (body: Body<Template>) => write('template/updatetemplate', body)
