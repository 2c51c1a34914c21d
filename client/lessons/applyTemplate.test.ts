import { expect, test } from 'vitest'
import { type Template, template, templateFields } from '../../records/template'
import { applyTemplate } from './applyTemplate'
import { newForm } from './form'

test('a template changes only what it holds', () => {
  // The server sends null for the fields that a template doesn't hold.
  const texts: Template = JSON.parse(JSON.stringify({ ...template, Fsize1: 33, Fcolor0: '' }))
  const form = newForm()
  applyTemplate(form, texts, templateFields.lessonPictures)
  expect(form).toEqual(newForm())
  applyTemplate(form, texts, templateFields.lessonTexts)
  expect(form).toEqual({ ...newForm(), Fsize1: 33, Fcolor0: '' })
})
