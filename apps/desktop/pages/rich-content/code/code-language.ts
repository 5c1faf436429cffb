/**
 * Reduces a language tag to one name, in lower case: `TS` becomes `typescript`, and an unlisted
 * `Go` becomes just `go`.
 */
const CODE_LANGUAGE_ALIASES = new Map([
  ['js', 'javascript'],
  ['ts', 'typescript'],
  ['py', 'python'],
  ['sh', 'bash'],
  ['zsh', 'bash'],
  ['yml', 'yaml'],
  ['rb', 'ruby'],
  ['rs', 'rust'],
  ['kt', 'kotlin'],
  ['objective-c', 'objc'],
]);

export function resolveCodeLanguage(tag: string): string {
  const language = tag.toLowerCase();
  return CODE_LANGUAGE_ALIASES.get(language) ?? language;
}
