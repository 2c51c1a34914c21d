/** What a file of the media library is, by the `Type` of its record. */
export const mediaKinds = { none: 0, picture: 1, video: 2, sound: 3, package: 4 } as const
export type MediaKind = (typeof mediaKinds)[keyof typeof mediaKinds]
/** The kinds that a file can have. */
export type FileKind = Exclude<MediaKind, typeof mediaKinds.none>
export const isPictureOrVideo = (kind: number) => kind === mediaKinds.picture || kind === mediaKinds.video

/** A picture, video, sound or package in the media library, or in a slot of a record. */
export const picture = {
  ID: 0,
  /** folder */
  Tid: 0,
  Cid: 0,
  Title: '',
  /** see `mediaKinds` */
  Type: mediaKinds.none as number,
  /** the file's name in the media folder; replies carry its URL */
  Filename: '',
  /** the thumbnail's kind and file */
  Type_0: mediaKinds.none as number,
  Filename_0: '',
  /** the record whose file this one gets when it changes, 0 for none */
  Linkid: 0,
  Seq: 0,
  /** pixels of the main file */
  Width: 0,
  Height: 0,
  /** the user, the row of the system table or the post that it belongs to */
  Userid: 0,
  Sysid: 0,
  Bbsid: 0,
  /** the lesson whose own sound effect it is */
  Lessonid: 0,
  Cdate: null as string | null,
}
export type Picture = typeof picture

/** Technical facts of a stored picture or video. */
export const picinfo = {
  /** see `mediaKinds` */
  Type: mediaKinds.none as number,
  Pictureformat: '',
  Videoformat: '',
  /** KB */
  Size: 0,
  Width: 0,
  Height: 0,
  Frames: 0,
  Width_0: 0,
  Height_0: 0,
  /** seconds */
  Videolength: 0,
  Framerate: 0,
}
export type Picinfo = typeof picinfo

/** A folder of the picture library. */
export const pictree = { ID: 0, Pid: 0, Cid: 0, Title: '', Seq: 0, /** 1 reserved for the system */ Vinteger: 0 }
export type Pictree = typeof pictree & { children?: Pictree[] }

/** A sound: in the library, in a slot of a page or element, or a slot's variant in another voice. */
export const audio = {
  ID: 0,
  Tid: 0,
  Cid: 0,
  Title: '',
  Filename: '',
  Seq: 0,
  Cdate: null as string | null,
  /** the text spoken */
  Txt: '',
  /**
   * A synthesised sound: what was written beside its text when it was made, or that text where nothing was. '' for a sound
   * that a person recorded, uploaded or chose, which synthesis may not replace unasked.
   */
  Written: '',
  Userid: 0,
  /** a variant: the slot it replaces, and the voice version it belongs to */
  Alterid: 0,
  Lessonaudioid: 0,
  /** a sample of a cloned voice */
  Timbreid: 0,
}
export type Audio = typeof audio

/** A folder of the sound library. */
export const autree = { ID: 0, Pid: 0, Cid: 0, Title: '', Seq: 0 }
export type Autree = typeof autree & { children?: Autree[] }

/** A voice version of a lesson. The default voice has the ID 0 and is never stored. */
export const lessonaudio = { ID: 0, Cid: 0, Title: '', Seq: 0, Lessonid: 0 }
export type Lessonaudio = typeof lessonaudio
