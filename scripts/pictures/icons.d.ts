/** The drawing of each icon, by its name. */
export function drawIcons(): Record<string, string>
