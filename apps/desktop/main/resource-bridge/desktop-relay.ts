import { tryParseJson } from '@ostral/core/json/try-parse-json';
import { z } from 'zod';

const envelopeSchema = z.object({ resource: z.enum(['chrome', 'imessage']), frame: z.looseObject({}) });

/** One JSON-RPC message for, or from, one of the MCP servers on this machine. */
export type DesktopBridgeEnvelope = z.output<typeof envelopeSchema>;

export type DesktopRelayResourceId = DesktopBridgeEnvelope['resource'];

/** Answers the function to feed with successive pieces of an event stream. Each "data:" line is one envelope. */
export function routeEnvelopeFrames(
  onEnvelope: (envelope: DesktopBridgeEnvelope) => void,
): (text: string) => void {
  let unfinished = '';
  return (text) => {
    const blocks = (unfinished + text).split('\n\n');
    unfinished = blocks.pop() ?? '';
    for (const line of blocks.flatMap((block) => block.split('\n'))) {
      const envelope = line.startsWith('data:') && envelopeSchema.safeParse(tryParseJson(line.slice(5))).data;
      if (envelope) onEnvelope(envelope);
    }
  };
}
