import { existsSync, readFileSync } from 'node:fs';
import type { BackendFeature } from '@ostral/core/backend/backend-features';
import { safeJsonParse } from '@ostral/core/json/safe-json-parse';
import { stripTrailingSlashes } from '@ostral/core/links/strip-trailing-slashes';
import { z } from 'zod';
import { ApiError } from './http/api-error';

export type UpstreamName = 'minimax' | 'research' | 'images' | 'speech' | 'calls';

/** What the application calls that which each upstream serves. */
const FEATURES: Record<UpstreamName, BackendFeature> = {
  minimax: 'minimax',
  research: 'research',
  images: 'images',
  speech: 'transcription',
  calls: 'calls',
};

export interface Upstream {
  /** Without a trailing slash. */
  url: string;
  key: string | undefined;
}

const settingsSchema = z.object({
  upstreams: z
    .record(
      z.string(),
      z.object({ url: z.url({ protocol: /^https?$/ }), keyVariable: z.string().optional() }),
    )
    .default({}),
});

/**
 * The outside services that the owner lists in settings.json. The file is read at each use, so an edit needs
 * no restart, and it names the variable that holds a key instead of the key.
 */
export class Upstreams {
  constructor(
    readonly settingsFile: string,
    private readonly env: Record<string, string | undefined>,
  ) {}

  /** `feature` names the service to the user when it is not set up. */
  require(name: UpstreamName, feature: string): Upstream {
    const entry = this.read().upstreams[name];
    if (!entry)
      throw notSetUp(`${feature} is not set up. Add "${name}" under "upstreams" in ${this.settingsFile}.`);
    const key = entry.keyVariable ? this.env[entry.keyVariable] : undefined;
    if (entry.keyVariable && !key) {
      throw notSetUp(`${feature} has no key. Set the variable ${entry.keyVariable} and restart Ostral.`);
    }
    return { url: stripTrailingSlashes(entry.url), key };
  }

  /** An entry with a fault counts as there, so that using it can say what to mend. */
  listMissing(): BackendFeature[] {
    let listed: Record<string, unknown>;
    try {
      listed = this.read().upstreams;
    } catch {
      return [];
    }
    return Object.entries(FEATURES).flatMap(([name, feature]) => (listed[name] ? [] : [feature]));
  }

  private read(): z.output<typeof settingsSchema> {
    if (!existsSync(this.settingsFile)) return { upstreams: {} };
    try {
      return settingsSchema.parse(safeJsonParse(readFileSync(this.settingsFile, 'utf8')));
    } catch (error) {
      const reason = error instanceof z.ZodError ? z.prettifyError(error) : 'It is not valid JSON.';
      throw notSetUp(`Mend ${this.settingsFile} and try again. ${reason}`);
    }
  }
}

function notSetUp(message: string): ApiError {
  return new ApiError(501, 'not_configured', message);
}
