/** A folder in which a chat's agent has worked. */
export interface ChatFolder {
  path: string;
  /** The same under each name that the user gives the folder. */
  id: string;
}

const withSlashes = (path: string) => path.replaceAll('\\', '/');

/** Where a file lies by now, if the user has renamed or moved its folder and chosen that anew for the chat. */
export function followRenamedFolder(path: string, folders: readonly ChatFolder[] = []): string {
  for (const former of folders) {
    const present = folders.findLast(({ id }) => id === former.id);
    const isInside = withSlashes(path).startsWith(`${withSlashes(former.path)}/`);
    if (isInside && present && present !== former) return present.path + path.slice(former.path.length);
  }
  return path;
}
