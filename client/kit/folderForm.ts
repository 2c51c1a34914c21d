import type { Invalid } from './invalid'

type FolderForm = { ID: number; Pid: number; Title: string }

/** Validates the form of a folder. A `Pid` of 0 is the top of the tree, so only an emptied one is missing. */
export const missingInFolder = ({ Pid, ID, Title }: FolderForm, isNew: boolean): Invalid<FolderForm> | false =>
  (String(Pid) === '' && ['Pid', '请填写父节点ID！']) ||
  (!isNew && !ID && ['ID', '请填写ID！']) ||
  (!Title && ['Title', '请填写名称！'])
