/** Milliseconds that a test waits at most for what a user would see: machines may be busy. */
export const PATIENCE = 60_000
