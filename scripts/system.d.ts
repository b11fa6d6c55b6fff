/**
 * Types the exports of system.js; env and system may be omitted, and then describe the running
 * process and machine.
 */
export function isNewEnough(version: string): boolean
export function findProgram(name: string, env?: Record<string, string | undefined>): string | undefined
type Wanted = Partial<Record<'os' | 'cpu' | 'libc', string[]>>
export function areForSystem(installed: Record<string, Wanted>, system?: Record<string, string | undefined>): boolean
export function fingerprint(paths: string[]): string
