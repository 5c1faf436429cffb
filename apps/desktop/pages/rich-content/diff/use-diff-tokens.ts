import type { DiffLine } from '@ostral/core/blocks/unified-diff';
import { useContext, useEffect, useState } from 'react';
import { DiffWorkerPoolContext } from './diff-worker-pool';
import type { ColouredToken } from './highlight-protocol';

/** A streaming diff is highlighted in its pauses, not at each delta. */
const SETTLE_MS = 50;

/** Gives the line at an index as coloured runs, or as one plain run until a worker has answered for its text. */
export function useDiffTokens(lines: DiffLine[], language: string): (index: number) => ColouredToken[] {
  const pool = useContext(DiffWorkerPoolContext);
  const [tokens, setTokens] = useState<ColouredToken[][]>([]);

  useEffect(() => {
    if (!pool || language === 'text') return;
    let withdraw: (() => void) | undefined;
    const timer = setTimeout(() => {
      withdraw = pool.highlight({ language, lines: lines.map(({ text }) => text) }, setTokens);
    }, SETTLE_MS);
    return () => {
      clearTimeout(timer);
      withdraw?.();
    };
  }, [pool, lines, language]);

  return (index) => {
    const text = lines[index]?.text ?? '';
    const coloured = tokens[index];
    return coloured?.map((token) => token.text).join('') === text ? coloured : [{ text }];
  };
}
