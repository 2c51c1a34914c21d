/** Which learning steps a student takes in a lesson, and how often. */
export const lessonstep = {
  ID: 0,
  Userid: 0,
  Lessonid: 0,
  Step1: 1,
}
export type Lessonstep = typeof lessonstep
