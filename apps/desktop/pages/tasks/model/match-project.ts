/*
 * Finds the one active project that a typed text points to. Texts and names are cut into lowercase
 * tokens, each project is scored against the text, and the best score wins only if no other equals
 * it. The score bands, 1000, 500, 300 and 100, keep a weaker kind of match below a stronger one.
 */
import type { TaskProject } from '@ostral/core/tasks/project';

const matchStopwords = new Set(
  `about after and around before call check client for from follow followup in into meeting next of on plan project
  reply review send task the todo update up with work`.split(/\s+/),
);

interface MatchText {
  phrase: string;
  tokens: string[];
}

function normalizeMatchText(text: string): MatchText {
  const tokens =
    text
      .normalize('NFC')
      .toLowerCase()
      .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];
  return { phrase: tokens.join(' '), tokens };
}

const hasDigit = (token: string) => /\d/.test(token);

function scoreProjectMatch(text: MatchText, name: MatchText, isUnique: (token: string) => boolean): number {
  if (!name.phrase) return 0;
  // The added spaces make the phrase match whole words only. A name as short as "AI" must be the
  // entire text.
  const hasPhrase =
    name.phrase.length < 3 ? text.phrase === name.phrase : ` ${text.phrase} `.includes(` ${name.phrase} `);
  if (hasPhrase) return 1000 + name.tokens.length;

  // A token with a digit counts even if several projects share it, as a shared "2028" does.
  const distinctive = name.tokens.filter(
    (token) => !matchStopwords.has(token) && (hasDigit(token) || (token.length >= 4 && isUnique(token))),
  );
  const hits = distinctive.filter((token) => text.tokens.includes(token));
  const [hit] = hits;
  if (!hit) return 0;
  if (hits.length === distinctive.length) return 500 + hits.length;
  if (hits.length > 1) return 300 + hits.length;
  // A lone hit out of several needs more weight: "website" scores 107 for "Website Redesign", but
  // the four letters of "acme" score 0 for "Acme Onboarding".
  return isUnique(hit) && (hit.length >= 5 || hasDigit(hit)) ? 100 + hit.length : 0;
}

/** The active project that a task's text names. A tie picks none. */
export function matchProjectForText(
  typed: string,
  projects: readonly TaskProject[],
): TaskProject | undefined {
  const text = normalizeMatchText(typed);
  const candidates = projects
    .filter(({ archived }) => !archived)
    .map((project) => ({ project, name: normalizeMatchText(project.name) }));
  const isUnique = (token: string) =>
    candidates.filter(({ name }) => name.tokens.includes(token)).length === 1;
  const [best, second] = candidates
    .map(({ project, name }) => ({ project, score: scoreProjectMatch(text, name, isUnique) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score);
  // Without candidates both scores are undefined, which also answers undefined.
  return best?.score === second?.score ? undefined : best?.project;
}
