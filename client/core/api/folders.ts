import { common, isAdministrator } from '../common'
import { type Fields, form } from './http'

/** The media folders of generated and imported records, whoever creates them. */
export const systemFolders = () => ({ ptid: common.syslspictreeID, atid: common.syslsautreeID })

/** The media folders of lessons and pages made by hand. */
export const lessonFolders = () =>
  isAdministrator() ? systemFolders() : { ptid: common.perlspictreeID, atid: common.perlsautreeID }

/**
 * Pages made from files. `bgheight` is in percent of the page's width, `seq` that of the record they follow;
 * `forwhat` is one of `pictureUses`.
 */
export type Import = Fields<'seq' | 'bgheight' | 'forwhat'>

/** Pages made from a PDF or PPTX file. `dpi` is 100 to 300. */
export type FileImport = Import & Fields<'pagefrom' | 'pageto' | 'dpi'> & { file: File }

export const importForm = (fields: Parameters<typeof form>[0]) => form({ cid: common.userID, ...systemFolders(), ...fields })
