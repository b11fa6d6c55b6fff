/**
 * How long a test waits at most for what a user would see, in milliseconds. It goes on as soon as that is there; with
 * less patience tests would fail on a busy machine.
 */
export const PATIENCE = 60_000
