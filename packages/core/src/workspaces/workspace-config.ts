export interface WorkspaceDefaults {
  /** Where new sessions work. Portable ("~/…") on disk, absolute once loaded. */
  workingDirectory?: string;
  colorTheme?: string;
  icon?: string;
}

/** "config.json" in a workspace folder. Keys that are not listed survive a load and a save. */
export interface WorkspaceConfig {
  id: string;
  name: string;
  /** Made from the name at creation; a rename leaves it alone. */
  slug: string;
  defaults?: WorkspaceDefaults;
  /** Absent means enabled. */
  localMcpServers?: { enabled: boolean };
  createdAt: number;
  updatedAt: number;
}
