import { mediaKinds } from './media'

/** No tool makes a picture or video with a shorter side. */
export const minSidePixels = 10

/** What a compression replaces, by its `target`. */
export const compressionTargets = { file: 0, pictureThumbnail: 1, videoThumbnail: 2 }

/** Returns whether compressing a record of this kind for this target gives a video; otherwise it gives a picture. */
export const outputsVideo = (Type: number, target: number) =>
  target === compressionTargets.videoThumbnail || (target === compressionTargets.file && Type === mediaKinds.video)

/** What cutting a video does with the time range, by its `opt`. */
export const videoCuts = { keepOutside: 0, keepInside: 1, soundOnly: 2 } as const

/** The limits on one request to draw: pictures, and characters of the keywords. */
export const maxDrawings = 8
export const maxPromptLength = 100
