/** The path from a page to the pictures, such as "../../". An opening page gets it from its bar, like a command. */
export const pathToRoot = (route: string) => '../'.repeat(route.split('/').length - 1)

export const isPathToRoot = (command: string) => command.includes('../')
