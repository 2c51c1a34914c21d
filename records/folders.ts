/** Folders with fixed IDs. The server creates them at its first start. */
export const pictureFolders = {
  /** attachments of the question board */
  bbspictreeID: 1,
  /** media of the system table */
  syspictreeID: 2,
  /** the library that everybody may choose from */
  selectpictreeID: 3,
  /** everybody's own pictures */
  perpictreeID: 4,
  /** avatars to choose from, and people's own */
  sysptpictreeID: 5,
  perptpictreeID: 6,
  boardpictreeID: 7,
  /** media of administrators' lessons, and of everybody else's */
  syslspictreeID: 8,
  perlspictreeID: 9,
  /** media of administrators' scenes, and of everybody else's */
  sysctpictreeID: 10,
  perctpictreeID: 11,
  /** default backgrounds, for users without their own */
  homepicsysID: 13,
}

export const audioFolders = {
  syslsautreeID: 2,
  perlsautreeID: 3,
  selectautreeID: 4,
  perautreeID: 5,
  testautreeID: 6,
  offlineautreeID: 7,
}

/** The folders for pictures of the grids that characters are written in, and for recordings that voices are cloned from. */
export const gridPictures = 50
export const voiceSamples = 20

/** Roots of the folder trees in the system table: the platform's lessons, and the platform's favourites. */
export const lessonRoot = 10
export const favouriteRoot = 100
