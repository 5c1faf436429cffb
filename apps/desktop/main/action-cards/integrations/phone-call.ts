/*
 * Turns a phone call card into a call placed through a provider. Creating the card checks the
 * setting and parses the request; executing it parses the stored parameters again, requires a
 * session and then places the call. Failures from parsing and from the provider pass through one
 * mapping, which decides what the card reports. The setting and the provider come in as functions,
 * so they are looked up at the time of use.
 */
import { validationFailed } from '@ostral/action-cards-core/card-errors';
import { defineIntegration } from '@ostral/action-cards-core/integration';
import { derivedFieldsForKind } from '@ostral/action-cards-core/manifest';
import { phoneCallPresentation } from '@ostral/action-cards-core/presentation';
import { err, ok } from '@ostral/action-cards-core/result';
import type { SendError } from '@ostral/action-cards-core/send-error';
import {
  type PlacedCall,
  parseVapiCallRequest,
  type VapiCallRequest,
  type VapiFailure,
  type VapiResult,
  vapiCallSchema,
} from '@ostral/core/phone/call-request';

const KIND = 'phone_call';

interface PhoneCallDeps {
  getPhoneCallsEnabled(): boolean;
  createProvider(): {
    kind: string;
    placeCall(request: VapiCallRequest): Promise<VapiResult<PlacedCall>>;
  };
}

/**
 * Sorts failures by what is known about the call. A rejected request placed none, whereas after a
 * timeout or an unreadable answer the phone may already be ringing, so the outcome is reported as
 * unknown.
 */
function vapiErrorToSendError({ code, message }: VapiFailure): SendError {
  switch (code) {
    case 'invalid_request':
    case 'missing_key':
    case 'unauthorized':
      return { class: 'validation_rejected', reason: message };
    case 'timeout':
    case 'unexpected_response':
      return { class: 'outcome_unknown' };
    case 'network':
      return { class: 'network_transient' };
    case 'not_found':
    case 'upstream':
      return { class: 'vendor_rejected', message };
  }
}

export function createPhoneCallIntegration(deps: PhoneCallDeps) {
  // `retryOnTimeoutIsSafe` is false because a second attempt could ring the same person twice.
  return defineIntegration({
    kind: KIND,
    paramsSchema: vapiCallSchema,
    derivedFields: derivedFieldsForKind(KIND),
    retryOnTimeoutIsSafe: false,
    present: phoneCallPresentation,

    async onCreate(params) {
      // The setting is checked here and not in `onExecute`, so a card that already exists can
      // still be sent after it is turned off.
      if (!deps.getPhoneCallsEnabled())
        return validationFailed('Phone calls are disabled. Enable them in Settings > General > Beta first.');
      const request = parseVapiCallRequest(params);
      return request.ok ? ok({ status: 'pending', params: request.data }) : validationFailed(request.message);
    },

    // The provider has a time limit of its own, so it is not given the send's signal.
    async onExecute(params, { sessionId, logger }) {
      // Parameters that no longer parse end here, before a provider is created.
      const request = parseVapiCallRequest(params);
      if (!request.ok) return err(vapiErrorToSendError(request));
      if (!sessionId)
        return err({
          class: 'validation_rejected',
          reason: 'Phone calls require a session-scoped action card.',
        });

      const provider = deps.createProvider();
      const placed = await provider.placeCall(request.data);
      if (!placed.ok) return err(vapiErrorToSendError(placed));
      const vendorId = placed.data.callId.trim();
      // The provider reported success but gave no id to follow the call by. It may be under way,
      // so this must not look like a plain failure.
      if (!vendorId) return err({ class: 'outcome_unknown' });
      // Records that a status came back, not its value, and leaves the request's details out of
      // the log.
      logger.event('phone_call.started', { provider: provider.kind, hasStatus: Boolean(placed.data.status) });
      return ok({ vendorId, sentAt: new Date() });
    },
  });
}
