/** The page sizes of lists that grow without end: logs and payments. */
export const largePageSizes = [10, 20, 50, 100, 500, 1000, 5000, 10000]
