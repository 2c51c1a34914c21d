import { gridPictures } from '../../../records/folders'
import type { Audio, Picinfo, Picture, Pictree } from '../../../records/media'
import type { Body, ServerReply } from '../../../records/record'
import { common } from '../common'
import { type Background, type Fields, form, list, post, read, write } from './http'

/**
 * The records of a folder (`tid`), or those that belong to a user, a row of the system table, a post or a lesson.
 * `seq` 1 reverses the order.
 */
export const getPictures = (
  filter: Partial<Fields<'tid' | 'userid' | 'sysid' | 'bbsid' | 'lid' | 'title' | 'seq'>>,
  config?: Background,
) => list<Picture>('pic/getpictures', form(filter), undefined, config)

/** The user's own music. */
export async function getAudios(userid: number): Promise<Audio[]> {
  const reply = await post<Audio[] | ServerReply>('pic/getaudios', form({ userid }))
  // The server refuses a user who has no music.
  return Array.isArray(reply) ? reply : []
}

export const getInfo = (id: number) => read<Picinfo>('pic/getpicinfo', undefined, { id })
/** How many records refer to this one. */
export const getLinks = (id: number) => read<number>('pic/getlinks', undefined, { id })

export const updatePicture = (body: Body<Picture>, id0: number) => write('pic/updatepicture', body, { id0 })
/** `sysid` and `bbsid` name the row of the system table or the post that it belongs to, `fromwhat` the dialog's mode. */
export const deletePicture = (id: number, sysid?: number, bbsid?: number, fromwhat?: number) =>
  write('pic/deletepicture', { id }, { sysid, bbsid, fromwhat })

/** The value of `fromwhat` that makes a copy one of the user's own pictures. */
export const ownPictures = 4

/** Returns the query for copying or linking a library picture. `islesson` is 1 for backgrounds of lessons. */
const sourceQuery = (sourceid: number, tid: number, islesson: 0 | 1, fromwhat: number) => ({
  sourceid,
  userid: fromwhat === ownPictures ? common.userID : 0,
  tid,
  islesson,
})
type PictureSource = Parameters<typeof sourceQuery>

/** Copies a picture's file into the records `ids`; an ID of 0 makes a new record in the folder `tid`. */
export const copyPicture = (ids: number[], ...source: PictureSource) => write('pic/copypicture', ids, sourceQuery(...source))
/** Makes the records `ids` refer to a picture's file. */
export const linkPicture = (ids: number[], ...source: PictureSource) => write('pic/linkpicture', ids, sourceQuery(...source))

/** Replaces the file of the records `ids`. `islesson` 1: they are lessons, whose pages take it as their background. */
export const uploadPicture = ({ ids, islesson, file }: { ids: number[]; islesson?: 1; file: File }) =>
  write('pic/uploadpicture', form({ ids: ids.join(), cid: common.userID, islesson, file }))

type PictureOwner = Fields<'tid' | 'sysid' | 'bbsid' | 'userid'>
/** Makes one record for each file. `replace` 1: a file takes the place of the one of its name. */
export const uploadPictures = ({ file, replace, ...owner }: PictureOwner & { replace: 0 | 1; file: File[] }) =>
  write('pic/uploadpictures', form({ ...owner, cid: common.userID, replace, file }))

/** Replaces the file of one picture by one made here. */
export const updatePic = (fields: { id: number; file: File }) => write('pic/updatepic', form(fields))

/**
 * Generates pictures from keywords: `num` new ones in the folder `treeid`, or one into the record `id`. `change_degree`
 * above 0 starts from the user's reference picture.
 */
export const createPicture = (
  fields: Fields<'id' | 'treeid' | 'userid' | 'title' | 'resolution' | 'change_degree' | 'text' | 'num'>,
) => write('pic/createpicture', form(fields))

/** `target` 0 the file, 1 its thumbnail as a picture, 2 as a video; `size` in KB, 0 any; `volume` 0 drops the sound. */
export const compressPicture = (fields: Fields<'id' | 'target' | 'width' | 'height' | 'volume' | 'frames' | 'size' | 'format'>) =>
  write('pic/compresspicture', form(fields))
/** Rebuilds the thumbnail. */
export const compressPicture0 = (id: number) => write('pic/compresspicture0', form({ id }))

// Videos: rectangles in pixels, times in seconds.

type Span = Fields<'id' | 'from' | 'to'>
type Size = Fields<'width' | 'height'>
type Corner = Fields<'x' | 'y'>
type FrameSize = Fields<'width0' | 'height0'>

/** `opt` 1 keeps what lies within the time, 0 what lies outside; 2 keeps the video and returns its sound's location in `msg`. */
export const videoCut = (fields: Span & Size & Corner & { opt: 0 | 1 | 2 }) => write('pic/videocut', form(fields))
export const videoTrans = (fields: Span & Size) => write('pic/videotrans', form(fields))
/** `width0` and `height0` are the video's size. */
export const addPictovideo = (fields: Span & Size & Corner & FrameSize & { file: File }) =>
  write('pic/addpictovideo', form(fields))
/** Inserts an uploaded video, or the stored one `sourceid`. */
export const addVideotovideo = (fields: Span & FrameSize & ({ file: File } | { sourceid: number })) =>
  write('pic/addvideotovideo', form(fields))

/** The stroke order of each character, line by line; '' where there is no picture. */
export const getBishun = (txt: string, config?: Background) =>
  list<{ txt: string; picfilename: string }[]>('pic/getbishun', form({ txt }), undefined, { ...config, silent: true })

/** The pictures of writing grids. */
export const getGridPictures = () => list<Picture>('pic/getpictures', form({ tid: gridPictures }), undefined, { silent: true })

/** The folders under `id`, 0 for all. With a lesson they end in a folder "-2" for that lesson's own pictures. */
export const getPictreeList = (id: number, lessonid?: number) => list<Pictree>('pic/getpictrees', { id }, { lessonid })
export const insertPictree = (body: Body<Pictree>) => write('pic/insertpictree', body)
export const updatePictree = (body: Body<Pictree>, id0: number) => write('pic/updatepictree', body, { id0 })
export const deletePictree = (id: number) => write('pic/deletepictree', { id })
