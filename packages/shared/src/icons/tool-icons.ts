import { join } from 'node:path';
import { z } from 'zod';
import { readJsonFileSync } from '../files/read-json';
import { extractCommandNames } from './command-names';
import { encodeIconToDataUrl } from './encode-icon';

const entrySchema = z.object({
  id: z.string(),
  displayName: z.string(),
  /** A file name in the tool-icons folder. */
  icon: z.string(),
  commands: z.array(z.string()),
});

// Users edit this file: one broken entry must not cost them the other icons.
const configSchema = z.object({
  version: z.number().catch(1),
  tools: z
    .array(z.unknown())
    .transform((entries) => entries.flatMap((entry) => entrySchema.safeParse(entry).data ?? [])),
});

export type ToolIconsConfig = z.infer<typeof configSchema>;

export interface ResolvedToolIcon {
  id: string;
  displayName: string;
  iconDataUrl: string;
}

export function loadToolIconConfig(toolIconsDir: string): ToolIconsConfig | undefined {
  try {
    return configSchema.parse(readJsonFileSync(join(toolIconsDir, 'tool-icons.json')));
  } catch {
    return undefined;
  }
}

/**
 * Finds the icon of the first program in a command line that has a usable one. The files are read once for all command
 * lines that it is asked about, so let it live no longer than one piece of work.
 */
export function createToolIconFinder(
  toolIconsDir: string,
): (commandText: string) => ResolvedToolIcon | undefined {
  const tools = loadToolIconConfig(toolIconsDir)?.tools ?? [];
  const icons = new Map<string, string | undefined>();
  function encode(icon: string): string | undefined {
    if (!icons.has(icon)) icons.set(icon, encodeIconToDataUrl(join(toolIconsDir, icon)));
    return icons.get(icon);
  }
  return (commandText) => {
    for (const name of extractCommandNames(commandText)) {
      const owner = tools.find(({ commands }) => commands.includes(name));
      const iconDataUrl = owner && encode(owner.icon);
      if (owner && iconDataUrl) return { id: owner.id, displayName: owner.displayName, iconDataUrl };
    }
    return undefined;
  };
}
