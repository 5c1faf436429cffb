import { type ParseEntry, parse } from 'shell-quote';

export interface ReadCommandInfo {
  filePath: string;
  startLine?: number;
  endLine?: number;
  /** The whole command, with its shell wrapper if it has one. */
  originalCommand: string;
}

type FileRead = Omit<ReadCommandInfo, 'originalCommand'>;

const SHELL_WRAPPERS = new Set(['/bin/zsh', '/bin/bash', '/bin/sh', 'zsh', 'bash', 'sh']);
const REDIRECTIONS = new Set(['<', '>', '>>', '>&', '<&', '<<<']);

/** The words of a line that is exactly one simple command, without its redirections. */
function simpleCommandWords(command: string): string[] | undefined {
  // The parser reads a line break as a blank, where the shell starts another command.
  if (command.trim().includes('\n')) return undefined;
  let entries: ParseEntry[];
  try {
    entries = parse(command.replace(/(?<=\s)\d(?=[<>])/g, ''), (name) => `$${name}`);
  } catch {
    return undefined;
  }
  const words: string[] = [];
  for (let index = 0; index < entries.length; index += 1) {
    const entry = entries[index];
    if (typeof entry === 'string') words.push(entry);
    else if (entry && 'op' in entry && REDIRECTIONS.has(entry.op)) index += 1;
    else return undefined;
  }
  return words;
}

function parseSed([flag, pattern = '', filePath]: string[]): FileRead | undefined {
  const [, start, end = start] = /^'?(\d+)(?:,(\d+))?p'?$/.exec(pattern) ?? [];
  return flag === '-n' && start && filePath
    ? { filePath, startLine: Number(start), endLine: Number(end) }
    : undefined;
}

/** The two shapes of `head` and `tail`: "-n 5 file" and "-5 file". */
function parseCounted(args: string[]): { filePath: string; count: number } | undefined {
  const [first = '', second, third] = args;
  const isShort = args.length === 2 && first.startsWith('-');
  const [countText, filePath] = first === '-n' ? [second, third] : isShort ? [first.slice(1), second] : [];
  const count = Number.parseInt(countText ?? '', 10);
  return filePath && !Number.isNaN(count) ? { filePath, count } : undefined;
}

function parseRead(command: string): FileRead | undefined {
  const [name = '', ...args] = simpleCommandWords(command) ?? [];
  if (SHELL_WRAPPERS.has(name)) {
    const inner = args.find((arg, index) => arg && /^-.*c$/.test(args[index - 1] ?? ''));
    return inner ? parseRead(inner) : undefined;
  }
  if (name === 'sed') return parseSed(args);
  if (name === 'cat')
    return args.length === 1 && args[0] && !args[0].startsWith('-') ? { filePath: args[0] } : undefined;
  const counted = name === 'head' || name === 'tail' ? parseCounted(args) : undefined;
  if (!counted) return undefined;
  return { filePath: counted.filePath, ...(name === 'head' && { startLine: 1, endLine: counted.count }) };
}

/** Recognises a shell command that does nothing but read one file. */
export function parseReadCommand(command: string): ReadCommandInfo | undefined {
  const read = parseRead(command);
  return read && { ...read, originalCommand: command };
}
