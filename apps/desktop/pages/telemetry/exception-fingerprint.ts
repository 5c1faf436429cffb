import { computeFingerprintInput } from '@ostral/core/errors/fingerprint-input';

function fnv1a(text: string, seed: number): string {
  let hash = seed;
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  return (hash >>> 0).toString(16).padStart(8, '0');
}

/** Groups like errors. A page has no synchronous MD5, so two FNV-1a hashes fill the same 32 digits. */
export function rendererExceptionFingerprint(error: Error): string {
  const input = computeFingerprintInput(error);
  return (fnv1a(input, 2166136261) + fnv1a(input, 84696351)).repeat(2);
}
