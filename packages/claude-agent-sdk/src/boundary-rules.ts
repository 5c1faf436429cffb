import type { PayloadScan } from './malformed-utf16-findings';
import { sanitizeAnthropicPayload, scanAnthropicPayload } from './payload-sanitizer';

export class ClaudeAgentSdkPayloadIdentifierError extends Error {
  override readonly name = 'ClaudeAgentSdkPayloadIdentifierError';

  constructor(
    readonly component: string,
    readonly scan: PayloadScan,
  ) {
    super(
      `${component} contains malformed UTF-16 in an identifier position${scan.firstPath ? ` at ${scan.firstPath}` : ''}`,
    );
  }
}

/** The full label of a check, from its place within the boundary. */
const componentOf = (place: string) => `claude-agent-sdk.${place}`;

/** An identifier is never repaired: that would silently change what it names. */
export function checkIdentifier(identifier: string, place: string): void {
  const scan = scanAnthropicPayload(identifier, componentOf(place));
  if (!scan.ok) throw new ClaudeAgentSdkPayloadIdentifierError(componentOf(place), scan);
}

/** Repairs every string value, and refuses a payload with a malformed key. */
export function sanitizeContent<T>(content: T, place: string): T {
  const component = componentOf(place);
  const { value } = sanitizeAnthropicPayload(content, { component });
  const scan = scanAnthropicPayload(value, `${component}.postSanitize`);
  if (!scan.ok) throw new ClaudeAgentSdkPayloadIdentifierError(component, scan);
  return value;
}
