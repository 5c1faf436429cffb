/*
 * Adds a warning to an email check whose positive verdict may be wrong. The verdict itself stays
 * as it was.
 */
import { shapeOutput } from './shapers';

const CAVEAT =
  'Google Workspace tenants can be configured to accept mail for any local-part, so Fiber may report a non-existent mailbox as deliverable. Treat verdict as inconclusive and confirm via another signal before relying on it.';

export function annotateValidateEmailResponse(reply: unknown): unknown {
  return shapeOutput(reply, (output) => {
    const { verdict, email_provider, is_consumer, is_catch_all } = output;
    // All four comparisons are strict, so a reply that lacks `is_consumer` or `is_catch_all` gets
    // no warning.
    const isDoubtful =
      verdict === 'ok' && email_provider === 'Google' && is_consumer === false && is_catch_all === false;
    return isDoubtful ? { ...output, false_positive_risk: true, caveat: CAVEAT } : output;
  });
}
