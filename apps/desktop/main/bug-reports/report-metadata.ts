/*
 * Collects the versions and Git state that accompany a bug report. External tools supply the macOS
 * version and the Git fields; they run with a timeout, and one that fails leaves its value
 * undefined instead of stopping the report. The schema also validates the copy kept in the pending
 * record.
 */
import { release } from 'node:os';
import { isInGitRepository } from '@ostral/shared/files/git-repository';
import { runCommand } from '@ostral/shared/process/command-runner';
import { APP_VERSION } from '@ostral/shared/version';
import { z } from 'zod';

const TOOL_TIMEOUT_MS = 1000;

export const bugReportMetadata = z.object({
  sessionId: z.string(),
  appVersion: z.string(),
  platform: z.string(),
  osVersion: z.string(),
  kernelVersion: z.string(),
  electronVersion: z.string().optional(),
  gitBranch: z.string().optional(),
  gitCommitSha: z.string().optional(),
});

type BugReportMetadata = z.output<typeof bugReportMetadata>;

async function outputOf(command: string, args: string[], cwd?: string): Promise<string | undefined> {
  const result = await runCommand(command, args, { cwd, timeoutMs: TOOL_TIMEOUT_MS }).catch(() => undefined);
  // Blank output counts as none, just like a nonzero exit code.
  return (result?.exitCode === 0 && result.stdout.trim()) || undefined;
}

async function readBugReportGitMetadata(
  cwd: string,
): Promise<Pick<BugReportMetadata, 'gitBranch' | 'gitCommitSha'>> {
  // A Mac without developer tools asks the user to install them as soon as anything runs git.
  if (!isInGitRepository(cwd)) return {};
  const [branch, gitCommitSha] = await Promise.all([
    outputOf('git', ['rev-parse', '--abbrev-ref', 'HEAD'], cwd),
    outputOf('git', ['rev-parse', 'HEAD'], cwd),
  ]);
  // Git prints the literal "HEAD" when no branch is checked out, so a detached checkout reports
  // only its commit.
  return { gitBranch: branch === 'HEAD' ? undefined : branch, gitCommitSha };
}

export async function gatherBugReportMetadata(sessionId: string): Promise<BugReportMetadata> {
  // Only on macOS does the version that users know differ from the kernel's.
  const productVersion =
    process.platform === 'darwin' ? await outputOf('sw_vers', ['-productVersion']) : undefined;
  // On systems other than macOS, or when sw_vers fails, osVersion equals kernelVersion. The Git
  // fields describe the folder the process runs in.
  return {
    sessionId,
    appVersion: APP_VERSION,
    platform: process.platform,
    osVersion: productVersion ?? release(),
    kernelVersion: release(),
    electronVersion: process.versions.electron,
    ...(await readBugReportGitMetadata(process.cwd())),
  };
}
