/*
 * Runs one short completion through a real agent in a throwaway workspace and throws unless the
 * answer is right. The credential comes from the options, then the environment, then a file. The
 * optional sentinel file is written last, so its presence tells an outside observer that the run
 * passed. The agent and its folder are removed on success and failure alike.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { FACTORY_DEFAULT_MODEL } from '@ostral/core/models/model-registry';
import { resolveRuntimeModelSelection } from '@ostral/core/models/model-selection';
import type { ClaudeAgentInput } from '@ostral/shared/agent/backend-config';
import { ClaudeAgent } from '@ostral/shared/agent/claude-agent';
import { deleteFolder } from '@ostral/shared/files/delete-folder';

interface CredentialOptions {
  apiKey?: string;
  apiKeyFile?: string;
}

interface AgentSmokeOptions extends CredentialOptions {
  prompt: string;
  runtimeConfig: ClaudeAgentInput['runtimeConfig'];
  sentinelFile?: string;
  /** Anthropic's own endpoint when absent, whatever the environment names. */
  baseUrl?: string | null;
}

/** A variable that is set but empty hides those after it, and leaves the choice to the file. */
export function resolveSmokeCredential({ apiKey, apiKeyFile }: CredentialOptions, env = process.env): string {
  // `??` passes over undefined but stops at an empty string, so a variable set to '' ends the
  // search here and the falsy result leads on to the file.
  const given = apiKey ?? env.OSTRAL_SMOKE_AGENT_API_KEY ?? env.ANTHROPIC_API_KEY;
  if (given) return given;
  const file = apiKeyFile ?? env.OSTRAL_SMOKE_AGENT_API_KEY_FILE;
  if (!file) {
    throw new Error(
      'Packaged agent smoke requires a smoke credential (OSTRAL_SMOKE_AGENT_API_KEY or OSTRAL_SMOKE_AGENT_API_KEY_FILE)',
    );
  }
  // Trimming drops the newline that editors leave at the end, which would otherwise become part of
  // the key.
  const stored = readFileSync(file, 'utf8').trim();
  if (!stored) throw new Error(`Packaged agent smoke credential file is empty: ${file}`);
  return stored;
}

/** Shows that the engine of this build starts and answers: one completion, which must be exactly "OK". */
export async function runPackagedAgentSmoke(options: AgentSmokeOptions): Promise<void> {
  const { prompt, runtimeConfig, sentinelFile, baseUrl } = options;
  // Resolved before the folder is made, so a missing credential leaves nothing to clean up.
  const credential = resolveSmokeCredential(options);
  const rootPath = mkdtempSync(join(tmpdir(), 'ostral-packaged-agent-smoke-'));
  const workspace = {
    id: `smoke-${randomUUID()}`,
    name: 'Packaged Agent Smoke',
    rootPath,
    createdAt: Date.now(),
  };
  // Declared outside the `try` so that the cleanup can tell whether the constructor got as far as
  // returning an agent.
  let agent: ClaudeAgent | undefined;
  try {
    agent = new ClaudeAgent({
      workspace,
      runtimeConfig,
      isHeadless: true,
      mcpMode: 'none',
      skipConfigWatcher: true,
      miniModel: resolveRuntimeModelSelection(FACTORY_DEFAULT_MODEL).model ?? FACTORY_DEFAULT_MODEL,
      envOverrides: { ANTHROPIC_BASE_URL: baseUrl ?? '', ANTHROPIC_API_KEY: credential },
    });
    const answer = await agent.runMiniCompletion(prompt);
    // The comparison is exact: "OK." or "OK\n" fails, and JSON.stringify makes such a stray
    // character visible in the message.
    if (answer !== 'OK')
      throw new Error(`Packaged agent smoke returned ${JSON.stringify(answer)} instead of "OK"`);
    if (sentinelFile) writeFileSync(sentinelFile, 'ok\n');
  } finally {
    // The agent goes first, so that it is no longer at work in the folder being deleted.
    agent?.destroy();
    await deleteFolder(rootPath);
  }
}
