/*
 * Runs one batch of tool calls against a turn with and without an image, and checks the telemetry
 * that results.
 */
import { expect, test } from 'vitest';
import {
  buildTurnPolicyTelemetryAttributes,
  createTurnPolicyState,
  recordTurnPolicyToolBatch,
} from './turn-policy';

test.each([
  [[], '', ''],
  [
    [{ mimeType: 'image/png' }],
    'vision_grounding_candidate:visual_attachment:image+vision_terms:attachment',
    'browser_visual',
  ],
])('attachments %j decide whether successful calls count as evidence', (attachments, reasons, evidence) => {
  const state = createTurnPolicyState({ prompt: 'Hello', context: { attachments } });
  // The failed `view_image` would otherwise add `local_file_context`. "Hello" matches no vision
  // term, so the reasons come from the attachment alone.
  recordTurnPolicyToolBatch(state, [
    { tool_name: 'mcp__chrome-browser__take_screenshot' },
    { tool_name: 'view_image', tool_response: { is_error: true } },
  ]);
  expect(buildTurnPolicyTelemetryAttributes(state)).toMatchObject({
    'turn_policy.trigger_reasons': reasons,
    'turn_policy.observed_evidence': evidence,
  });
});
