/**
 * A row of the system table: a directory (`Dir` 1), or a value in one (`Dir` 0). Directories hold the system's option
 * lists and settings, and the folders of every lesson catalogue.
 */
export const sys = {
  ID: 0,
  Pid: 0,
  Cid: 0,
  Title: '',
  /** what records that choose the value keep: a text in some lists, a number in others */
  Vstring: '',
  /** of a lesson folder: 1 the system's, 0 open, 2 for films */
  Vinteger: 0,
  Valid: 1,
  Seq: 0,
  Dir: 0,
  Deptid: 0,
  /** the student whose lesson folder it is */
  Kidid: 0,
  /** a description; the payload of some values, such as a copybook's text */
  Content: '',
}

export type Sys = typeof sys & {
  children?: Sys[]
  /** versions of the app: where to download them */
  Picfilename?: string
  Picfilenamec?: string
}
