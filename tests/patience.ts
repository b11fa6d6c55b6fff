/**
 * How long a test waits for what a user would see, in milliseconds. It costs nothing where all is well, and a busy
 * machine needs it: a test that waits for less tests the machine.
 */
export const PATIENCE = 60_000
