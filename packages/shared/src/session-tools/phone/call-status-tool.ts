/*
 * Gives the agent a tool that looks up one phone call and returns its state as readable text. The
 * handler trims the ID, creates the provider for the session, asks it for the status and formats
 * the answer. A missing ID or a failed lookup comes back as an error result that the agent can
 * read.
 */
import { tool } from '@ostral/claude-agent-sdk/tools';
import { z } from 'zod';
import type { CallStatus } from '../../phone/call-provider';
import { createConfiguredProvider } from '../../phone/providers';
import { getSessionBackendFetch } from '../session-scoped-tool-callbacks';
import type { SessionToolFamily } from '../tool-family';
import { errorResult, type ToolResult, textResult } from '../tool-result';
import { toolsLog } from '../tools-log';

function formatVapiCallStatus({
  status,
  durationSeconds,
  endedReason,
  cost,
  summary,
  transcript,
}: CallStatus): string {
  // Absent parts become false, undefined or an empty string, and the filter drops them. Duration
  // and cost are compared with undefined so that a 0 still shows. The leading line break sets
  // summary and transcript off with an empty line.
  return [
    `Status: ${status || 'unknown'}`,
    durationSeconds !== undefined && `Duration: ${durationSeconds}s`,
    endedReason && `Ended reason: ${endedReason}`,
    cost !== undefined && `Cost: $${cost.toFixed(2)}`,
    summary && `\nSummary:\n${summary}`,
    transcript && `\nTranscript:\n${transcript}`,
  ]
    .filter(Boolean)
    .join('\n');
}

async function handleVapiCallStatus(sessionId: string, callId: string): Promise<ToolResult> {
  // The ID arrives trimmed, so one made of blanks is refused here too.
  if (!callId) return errorResult('Missing "callId" field');
  const provider = createConfiguredProvider(getSessionBackendFetch(sessionId));
  const call = await provider.getCallStatus(callId);
  if (!call.ok) return errorResult(call.message);
  // The log line holds the ID and status, but not the transcript or summary.
  toolsLog.debug(`vapi_call_status (${provider.kind}) ${callId}: ${call.data.status}`);
  return textResult(formatVapiCallStatus(call.data));
}

/** The agent can only follow a call. Placing one takes an action card that the user approves. */
export const callStatusTool: SessionToolFamily = {
  gate: 'phoneCalls',
  createTools: ({ sessionId }) => [
    tool(
      'vapi_call_status',
      `Check the status of a Vapi phone call and get the transcript.

Returns: call status (queued/ringing/in-progress/ended), duration, transcript, summary, and cost.
Poll this after making a call — calls typically take 2-15 minutes.`,
      { callId: z.string().describe('Call ID returned by an approved phone_call action card') },
      ({ callId }) => handleVapiCallStatus(sessionId, callId.trim()),
    ),
  ],
};
