export function isAgentIdle(state: string): boolean {
  return state === 'idle';
}

/** The engine may report states beyond "running"; every one but "idle" is activity. */
export function isAgentActive(state: string): boolean {
  return !isAgentIdle(state);
}
