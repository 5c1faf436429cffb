/*
 * Keeps what an engine adapter learns about a tool call until a later event of the same call needs
 * it, and builds the tool events themselves. Block reasons, recognised read commands and command
 * output each have a map keyed by tool-use id. An entry stays until its consume method is called,
 * so an adapter has to consume what it records or the maps grow.
 */
import type { AgentEventOf } from '@ostral/core/agent/agent-event';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { createLogger } from '../../logging/debug';
import { parseReadCommand, type ReadCommandInfo } from './read-command';

/**
 * Reading also removes, so a second call with the same id gives undefined.
 */
function take<Value>(map: Map<string, Value>, id: string): Value | undefined {
  const value = map.get(id);
  map.delete(id);
  return value;
}

/** Bookkeeping by tool-use id that any engine's adapter can use. Each entry goes when it is consumed. */
export abstract class BaseEventAdapter {
  private readonly blockReasons = new Map<string, string>();
  private readonly readCommands = new Map<string, ReadCommandInfo>();
  private readonly commandOutput = new Map<string, string>();

  protected constructor(private readonly logScope: string) {}

  setBlockReason(id: string, reason: string): void {
    this.blockReasons.set(id, reason);
    createLogger(this.logScope).warn('Block reason recorded', { id, reason });
  }

  /**
   * Takes several ids because a call may be known by more than one. The first with a reason wins,
   * and only its entry is removed.
   */
  consumeBlockReason(...ids: string[]): string | undefined {
    const id = ids.find((candidate) => this.blockReasons.has(candidate));
    return id === undefined ? undefined : take(this.blockReasons, id);
  }

  /**
   * Remembers the command only if it parses as a read, so that a later `consumeReadCommand` tells
   * by undefined that the call was an ordinary command.
   */
  classifyReadCommand(id: string, command: string): ReadCommandInfo | undefined {
    const read = parseReadCommand(command);
    if (read) this.readCommands.set(id, read);
    return read;
  }

  consumeReadCommand(id: string): ReadCommandInfo | undefined {
    return take(this.readCommands, id);
  }

  /**
   * Deltas are joined in the order of the calls, with nothing put between them.
   */
  accumulateOutput(id: string, delta: string): void {
    this.commandOutput.set(id, (this.commandOutput.get(id) ?? '') + delta);
  }

  /**
   * Undefined means that no delta was recorded, which differs from an empty output.
   */
  consumeOutput(id: string): string | undefined {
    return take(this.commandOutput, id);
  }

  createToolStart(
    toolUseId: string,
    toolName: string,
    input: Record<string, unknown>,
    parentToolUseId?: string,
  ): AgentEventOf<'tool_start'> {
    return withoutUndefined({ type: 'tool_start', toolName, toolUseId, input, parentToolUseId });
  }

  createToolResult(
    toolUseId: string,
    toolName: string,
    result: string,
    isError: boolean,
    parentToolUseId?: string,
  ): AgentEventOf<'tool_result'> {
    return withoutUndefined({ type: 'tool_result', toolUseId, toolName, result, isError, parentToolUseId });
  }

  /** Shows a shell command that only reads a file as the Read call it amounts to. */
  createReadToolStart(
    id: string,
    read: ReadCommandInfo,
    parentToolUseId?: string,
  ): AgentEventOf<'tool_start'> {
    const limit = read.endLine === undefined ? undefined : read.endLine - (read.startLine ?? 1) + 1;
    const input = { file_path: read.filePath, offset: read.startLine, limit, _command: read.originalCommand };
    return this.createToolStart(id, 'Read', withoutUndefined(input), parentToolUseId);
  }
}
