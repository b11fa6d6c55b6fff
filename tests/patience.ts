/** How long a test waits for the page before the test fails, in milliseconds. Pages are slow on a busy machine. */
export const PATIENCE = 60_000
