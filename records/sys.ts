/**
 * A row of the system table: a directory (`Dir` 1), or a value in one (`Dir` 0). Directories hold the system's option
 * lists and settings, and the folders of every lesson catalogue.
 */
export const sys = {
  ID: 0,
  Pid: 0,
  Cid: 0,
  Title: '',
  /** what a record stores when this value is chosen: a text in some lists, a number in others */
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
  /** of somebody else's folder: the request by which he shares it */
  Shareid?: number
  /** versions of the app: where to download them */
  Picfilename?: string
  Picfilenamec?: string
}

/** Directories with fixed IDs; for the roots of lesson folders see `lessonRoot`. */
export const sysNodes = {
  /** numbers in `Vinteger` */
  pageTypes: 11,
  feeKinds: 12,
  lessonTypes: 14,
  rightTypes: 32,
  rightRules: 33,
  shareStatuses: 47,
  /** learning steps that the page designer shows, by lesson type */
  exerciseSteps: 36,
  fillInSteps: 41,
  sortingSteps: 45,
  relationSteps: 46,

  /** texts in `Vstring` */
  speechLanguages: 15,
  fonts: 39,
  lineStyles: 80,
  drawingSizes: 29,
  drawingKeywords: 35,
  /** one row, with the address of a page that explains the drawing service's keywords */
  drawingHelp: 94,
  pictureSizes: 73,
  pictureFormats: 74,
  videoFormats: 75,

  /** accepted files: extensions without the dot */
  pictureFiles: 20,
  videoFiles: 21,
  soundFiles: 22,
  packageFiles: 23,
  subtitleFiles: 48,

  /** sounds are attached to these: a lesson's for right, wrong and the turning page; clips that answer a child */
  rightSounds: 18,
  wrongSounds: 19,
  turnSounds: 40,
  rightClips: 37,
  wrongClips: 38,

  /** yuan, by what is bought: "lesson", "cartoon", "timbre", "timbreyear" */
  prices: 24,
  /** texts to write, in `Content` */
  copybooks: 50,

  /** users who may change every post of the question board: their IDs, in `Vinteger` */
  boardAdministrators: 51,

  /** outside services: their keys, address and models, for administrators only */
  speechKeys: 7,
  readingKeys: 17,
  drawingKeys: 27,
}

/** The lists whose choices are stored as `Vinteger`, even if a value has a text too. */
export const numberLists = [
  sysNodes.pageTypes,
  sysNodes.feeKinds,
  sysNodes.lessonTypes,
  sysNodes.rightTypes,
  sysNodes.rightRules,
  sysNodes.shareStatuses,
]

/** The directories whose values are keys of outside services. */
export const secretNodes = [sysNodes.speechKeys, sysNodes.readingKeys, sysNodes.drawingKeys]
