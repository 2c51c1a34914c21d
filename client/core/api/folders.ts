import { common, isAdministrator } from '../common'
import { type Fields, form } from './http'
import { getSysList } from './sys'
import { getUsertree } from './user'

/** The media folders of generated and imported records, whoever creates them. */
export const systemFolders = () => ({ ptid: common.syslspictreeID, atid: common.syslsautreeID })

/** The media folders of lessons and pages made by hand. */
export const lessonFolders = () =>
  isAdministrator() ? systemFolders() : { ptid: common.perlspictreeID, atid: common.perlsautreeID }

/**
 * Returns the folders in which the signed-in author keeps his lessons, with `headings` as `getSysList` has them. An administrator
 * has those of the platform at `root`, and those that he made before he became one.
 */
export async function getOwnFolders(root: number, headings: 0 | 1 = 0) {
  const folders = await getSysList(root, 0, headings)
  return isAdministrator() ? [...folders, ...(await getSysList(await getUsertree(common.userID)))] : folders
}

/**
 * Pages made from files. `bgheight` is in percent of the page's width, `seq` that of the record they follow;
 * `forwhat` is one of `pictureUses`.
 */
export type Import = Fields<'seq' | 'bgheight' | 'forwhat'>

/** Pages made from a PDF or PPTX file. `dpi` is 100 to 300. */
export type FileImport = Import & Fields<'pagefrom' | 'pageto' | 'dpi'> & { file: File }

export const importForm = (fields: Parameters<typeof form>[0]) => form({ cid: common.userID, ...systemFolders(), ...fields })
