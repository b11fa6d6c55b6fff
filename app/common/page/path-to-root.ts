/** The path from a page to the pictures, such as "../../". Each page gets it from its bar, but no code reads it. */
export const pathToRoot = (route: string) => '../'.repeat(route.split('/').length - 1)

export const isPathToRoot = (command: string) => command.includes('../')
