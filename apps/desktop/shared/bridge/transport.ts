export type Unsubscribe = () => void;

/** The outcome of a request, as it travels. */
export type Answer = { value: unknown } | { error: string };

/** What a host gives the bridge in a page. The page's own scripts never see it. */
export interface PageTransport {
  request(channel: string, args: unknown[]): Promise<unknown>;
  send(channel: string, args: unknown[]): void;
  subscribe(channel: string, listener: (payload: unknown[]) => void): Unsubscribe;
  readonly versions: RuntimeVersions;
}

export interface RuntimeVersions {
  node: string;
  chrome: string;
  /** The desktop shell's name and version. */
  shell: string;
}

export function unwrapAnswer(answer: Answer): unknown {
  if ('error' in answer) throw new Error(answer.error);
  return answer.value;
}
