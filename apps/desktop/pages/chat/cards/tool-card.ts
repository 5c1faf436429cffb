import type { ToolResultBlock, ToolUseBlock } from '@ostral/core/transcript/content-block';
import { type ComponentType, createElement, type ReactNode } from 'react';

export interface ToolCall {
  toolUse: ToolUseBlock;
  /** Absent while the call runs. */
  result?: ToolResultBlock;
}

export interface ToolCardProps<Data> extends ToolCall {
  data: Data;
}

/** A way of showing a tool call in place of its row. */
export interface ToolCard {
  kind: string;
  /** A component invocation stands where the call was made, a result rendering where its result arrived. */
  primitive: 'component-invocation' | 'result-rendering';
  claims(call: ToolCall): boolean;
  render(call: ToolCall): ReactNode;
}

interface ToolCardDefinition<Data> extends Pick<ToolCard, 'kind' | 'primitive'> {
  /** Nothing, for a call that is not this card's. It sees every call of a transcript, so test the name first. */
  parse(call: ToolCall): Data | null | undefined;
  View: ComponentType<ToolCardProps<Data>>;
}

export function defineToolCard<Data>({ parse, View, ...identity }: ToolCardDefinition<Data>): ToolCard {
  return {
    ...identity,
    claims: (call) => Boolean(parse(call)),
    render(call) {
      const data = parse(call);
      return data ? createElement(View, { ...call, data }) : null;
    },
  };
}
