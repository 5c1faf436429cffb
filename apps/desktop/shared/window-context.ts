/** What a window shows. The main process is the authority for it. */
export interface WindowContext {
  workspaceId: string | null;
  route: string;
}
