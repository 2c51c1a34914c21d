/** Whether a player advances by itself: the values of `stay` in the client's shared state. */
export const playStates = { playing: 0, paused: 1 }
