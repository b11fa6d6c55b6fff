declare module 'virtual:page-files' {
  /** Paths under `app/`, with their endings. */
  const files: string[]
  export default files
}
