/**
 * Where the app's own pictures are: descriptions and stored records name them by their place under `static/`, with or
 * without a way up to it. Pictures of records have a full address and keep it.
 */
export const picture = (path: unknown): string => {
  const text = typeof path === 'string' ? path.trim() : ''
  if (!text || /^[a-z][a-z\d+.-]*:/i.test(text)) return text
  const own = text.replace(/^(\.{0,2}\/)+/, '').replace(/^static\//, '')
  return `/${own}`
}
