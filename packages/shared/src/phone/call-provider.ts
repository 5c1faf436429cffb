import type { PhoneCallProvider as ProviderKind } from '@ostral/core/config/stored-config';
import type { PlacedCall, VapiCallRequest, VapiResult } from '@ostral/core/phone/call-request';

export interface CallStatus {
  callId: string;
  status?: string;
  durationSeconds?: number;
  endedReason?: string;
  transcript?: string;
  summary?: string;
  /** In dollars. */
  cost?: number;
}

/** Neither operation rejects for an expected failure. A call that timed out may still have been placed. */
export interface PhoneCallProvider {
  kind: ProviderKind;
  placeCall(request: VapiCallRequest): Promise<VapiResult<PlacedCall>>;
  getCallStatus(callId: string): Promise<VapiResult<CallStatus>>;
}
