/*
 * What one person may send and store. Each limit lies well above the largest real thing that it was measured against, and keeps
 * one request, file or lesson from holding up everybody else.
 */

/** The largest file that anybody but an administrator may upload: a photo has 4 MB, a spoken page 1 MB. */
export const maxUploadMegabytes = 10
/** The largest lesson file that anybody but an administrator may upload. */
export const maxLessonFileMegabytes = 10 * maxUploadMegabytes

/** A learning record with 100 recordings of ten seconds has 45 MB. */
export const maxBodyBytes = 100 * 2 ** 20
/** Guests sign in and register, with less than 2 KB. */
export const maxGuestBodyBytes = 64 * 2 ** 10
/** Values in one request: 300 elements of a page, each with ten measures, have 3,000, and all rows of a log 10,000. */
export const maxJsonValues = 20_000
/** Objects and arrays in a lesson file: 10,000 elements with a sound each have 20,000. */
export const maxFileNodes = 100_000

/** Pages and elements in one lesson: 100 pages with 100 elements each are 10,100. */
export const maxLessonItems = 15_000
/** Characters in the texts of one lesson: a children's book has 50,000. */
export const maxLessonCharacters = 10_000_000
/** Characters in any one text that has no shorter limit: a whole story on one page has 20,000. */
export const maxTextLength = 100_000

/** Folders nest this deep. Real ones have four levels; a tree some thousands deep can't be sent to whom it is shared with. */
export const maxFolderDepth = 30
/** A person's posts on the question board in a day. A teacher answers a class; thousands would bury everybody else's. */
export const maxPostsPerDay = 200
/** What guests do is kept only among this many newest entries of the logs: anybody can add some, as often as he likes. */
export const maxLogEntriesWithGuests = 100_000

/** The free space that is left to learning records: 400 pupils save 5 MB each. */
export const reservedBytes = 2 * 2 ** 30
/** How much of the free space, and of what is kept for learning records, one person may fill in a day. */
export const largestShare = 1 / 10
