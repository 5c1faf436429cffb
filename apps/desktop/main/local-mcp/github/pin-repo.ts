/*
 * Turns the text a user pasted into a GitHub repository tied to one commit. Parsing needs no
 * network: it tries the owner/repo shorthand first, then a full URL, and rebuilds all addresses
 * from owner and name. Pinning then asks git for HEAD and adds the branch and commit to the parsed
 * repository.
 */
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { TrustedGithubRepo } from '@ostral/core/local-mcp/install-plan';
import { commandEnv, runInstallCommand } from './run-command';

const GITHUB_HOST = 'github.com';
const PIN_TIMEOUT_MS = 30_000;
/**
 * The name is matched lazily so that a final ".git" falls outside it: "acme/notes.git" gives
 * "acme" and "notes". A full URL contains a colon, so it fails here and goes to the URL parser.
 */
const SHORTHAND = /^([\w.-]+)\/([\w.-]+?)(?:\.git)?$/;

type Pin = Pick<TrustedGithubRepo, 'defaultBranch' | 'commitSha'>;
export type UnpinnedRepo = Omit<TrustedGithubRepo, keyof Pin>;

function ownerAndNameOfUrl(text: string): string[] {
  const url = URL.parse(text);
  if (!url) throw new Error(`Paste an exact GitHub repo as owner/repo or https://${GITHUB_HOST}/owner/repo.`);
  if (url.protocol !== 'https:' || url.hostname !== GITHUB_HOST)
    throw new Error(`Trusted GitHub installs only accept public ${GITHUB_HOST} repository URLs.`);
  // Empty pieces are dropped, so a trailing slash does no harm. "/acme/notes/issues" leaves one
  // piece in rest and is refused.
  const [owner, name, ...rest] = url.pathname.split('/').filter(Boolean);
  if (!owner || !name || rest.length > 0)
    throw new Error('Paste the repository URL itself, not a search result, issue, file, or subdirectory.');
  return [owner, name.replace(/\.git$/i, '')];
}

export function parseTrustedGithubRepoInput(input: string): UnpinnedRepo {
  const text = input.trim();
  const [owner, name] = SHORTHAND.exec(text)?.slice(1) ?? ownerAndNameOfUrl(text);
  // The shorthand pattern allows dots anywhere, so "../notes" gets this far and is stopped here.
  if (!owner || !name || owner.startsWith('.') || name.startsWith('.'))
    throw new Error('GitHub repository must look like owner/repo.');
  const fullName = `${owner}/${name}`;
  const url = `https://${GITHUB_HOST}/${fullName}`;
  return { owner, name, fullName, url, cloneUrl: `${url}.git` };
}

function parseLsRemoteHead(output: string): Pin {
  let defaultBranch = 'HEAD';
  let commitSha: string | undefined;
  for (const line of output.split('\n').map((raw) => raw.trim())) {
    // With --symref git prints a line such as "ref: refs/heads/main HEAD" and a line with the
    // hash. A line that matches neither pattern leaves both values alone, and without a ref line
    // the branch stays "HEAD".
    defaultBranch = /^ref:\s+refs\/heads\/(.+?)\s+HEAD$/.exec(line)?.[1] ?? defaultBranch;
    commitSha = /^([0-9a-fA-F]{40})\s+HEAD$/.exec(line)?.[1] ?? commitSha;
  }
  if (!commitSha) throw new Error('GitHub did not return a full HEAD commit SHA for this repository.');
  return { defaultBranch, commitSha };
}

/** Git runs without the user's home and cannot prompt, so a private repository fails like a missing one. */
export async function pinPublicGithubRepo(repo: UnpinnedRepo): Promise<TrustedGithubRepo> {
  const { stdout } = await runInstallCommand('git', ['ls-remote', '--symref', repo.cloneUrl, 'HEAD'], {
    env: commandEnv(),
    timeoutMs: PIN_TIMEOUT_MS,
  }).catch((error: unknown) => {
    const advice = 'Check its name, that it is public, and that git and the network work on this computer.';
    throw new Error(`Could not find ${repo.fullName} on GitHub. ${advice} ${toErrorMessage(error)}`);
  });
  return { ...repo, ...parseLsRemoteHead(stdout) };
}
