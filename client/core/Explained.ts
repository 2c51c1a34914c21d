/** An error whose message tells the user what is wrong. The network, a file or his request is to blame, and not the code. */
export class Explained extends Error {}
