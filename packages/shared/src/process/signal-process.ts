/** Whether the process took the signal. Signal 0 only asks whether it is there. */
export function signalProcess(pid: number, signal: NodeJS.Signals | 0): boolean {
  // To `kill`, zero and negative numbers mean whole groups.
  if (!Number.isInteger(pid) || pid <= 0) return false;
  try {
    return process.kill(pid, signal);
  } catch {
    return false;
  }
}
