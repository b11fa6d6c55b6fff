declare module 'virtual:page-files' {
  /** Paths under `app/`, with their endings. */
  const files: string[]
  export default files
}

declare module 'virtual:table-initials' {
  /** By the display name of a table whose records are numbered. */
  const initials: Record<string, string>
  export default initials
}

declare module 'virtual:icons' {
  /** The drawing of each icon, by its place under `static/`. */
  const drawings: Record<string, string>
  export default drawings
}
