/** The path from a page's address to the pictures, such as "../../". When a page opens, its bar sends it as a command. */
export const pathToRoot = (route: string) => '../'.repeat(route.split('/').length - 1)

export const isPathToRoot = (command: string) => command.includes('../')
