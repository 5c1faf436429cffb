export interface WorkspaceRpc {
  'workspace.checkSlug': { params: { slug: string }; result: { exists: boolean; path: string } };
  /** An SVG as its text, any other image as a data URL; null when there is none. */
  'workspace.readImage': { params: { workspaceId: string; relativePath: string }; result: string | null };
  'workspace.writeImage': {
    params: { workspaceId: string; relativePath: string; base64: string; mimeType: string };
    result: void;
  };
}
