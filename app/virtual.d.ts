/** The build makes these modules, by `scripts/page-files.ts` and `scripts/icons.ts`. */
declare module 'virtual:page-files' {
  /** Paths under `app/`, with their endings. */
  const files: string[]
  export default files
}

declare module 'virtual:icons' {
  /** The drawing of each icon, by its place under `static/`. */
  const drawings: Record<string, string>
  export default drawings
}
