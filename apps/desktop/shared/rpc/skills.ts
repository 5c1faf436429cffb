export interface SkillsRpc {
  /** Asks the user where to save; `saved` is false when they cancel. `files` are those beside the instructions. */
  'skills.exportToken': {
    params: { workspaceId: string; skillSlug: string; skillName?: string };
    result: { saved: false } | { saved: true; path: string; files: string[] };
  };
  'skills.importToken': {
    params: { workspaceId: string; pngBase64: string };
    result: { imported: { originalSlug: string; finalSlug: string }[] };
  };
}
