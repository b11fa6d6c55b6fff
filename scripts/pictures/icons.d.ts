/**
 * Gives TypeScript the type of drawIcons: SVG text by file name.
 */
export function drawIcons(): Record<string, string>
