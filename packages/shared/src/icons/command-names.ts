/*
 * Turns a command line into the base names of the programs it runs. The text is first cut at
 * operators outside quotes. Each piece is then parsed into words, stripped of leading assignments
 * and reduced to one program, by looking through wrappers such as sudo and through the script
 * given to a shell. A script goes back through the word parsing, so wrappers and shells may nest.
 */
import { basename } from 'node:path';
import { parse } from 'shell-quote';

/** Programs that only run another program. */
const PREFIX_COMMANDS = new Set([
  'sudo',
  'time',
  'nice',
  'nohup',
  'env',
  'timeout',
  'strace',
  'ltrace',
  'ionice',
  'taskset',
  'watch',
  'caffeinate',
]);
const SHELLS = new Set(['bash', 'zsh', 'sh']);
const ASSIGNMENT = /^[A-Za-z_]\w*=/;

/** Splits at `&&`, `||`, `|` and `;` outside quotes. Good enough to pick an icon; never use it to judge safety. */
function splitCommands(commandText: string): string[] {
  const pieces: string[] = [];
  let quote: string | undefined;
  let start = 0;
  for (const { 0: token, index } of commandText.matchAll(/&&|\|\|?|;|'|(?<!\\)"/g)) {
    if (quote) {
      // Only the same kind of quote closes, so neither the bar in 'a|b' nor the apostrophe in
      // "it's" splits anything.
      if (token === quote) quote = undefined;
    } else if (token === "'" || token === '"') {
      quote = token;
    } else {
      pieces.push(commandText.slice(start, index));
      start = index + token.length;
    }
  }
  return [...pieces, commandText.slice(start)].map((piece) => piece.trim()).filter(Boolean);
}

function plainWords(commandText: string): string[] {
  try {
    // For operators, globs and comments, parse returns objects, which are dropped here.
    return parse(commandText).filter((word) => typeof word === 'string');
  } catch {
    return [];
  }
}

function dropWhile(words: string[], isDropped: (word: string) => boolean): string[] {
  const first = words.findIndex((word) => !isDropped(word));
  return first === -1 ? [] : words.slice(first);
}

function programOf([word, ...rest]: string[]): string | undefined {
  if (!word) return undefined;
  const name = basename(word);
  if (PREFIX_COMMANDS.has(name)) {
    const operands = dropWhile(rest, (argument) => argument.startsWith('-'));
    // In "timeout 30 /usr/bin/curl" the first operand is 30, which would otherwise be taken for
    // the program.
    const startsWithDuration = name === 'timeout' && /^\d/.test(operands[0] ?? '');
    return programOf(startsWithDuration ? operands.slice(1) : operands);
  }
  if (!SHELLS.has(name)) return name;
  // In "bash -lc 'git pull'" the word after -lc is the script. "bash script.sh" has no such
  // option, so bash itself is the answer.
  const [, script] = dropWhile(rest, (argument) => !/^-.*c/.test(argument));
  return script === undefined ? name : extractCommandName(script);
}

function extractCommandName(commandText: string): string | undefined {
  return programOf(dropWhile(plainWords(commandText), (word) => ASSIGNMENT.test(word)));
}

/** The base names of the programs that a command line runs, in order. */
export function extractCommandNames(commandText: string | undefined): string[] {
  return splitCommands(commandText ?? '').flatMap((command) => extractCommandName(command) ?? []);
}
