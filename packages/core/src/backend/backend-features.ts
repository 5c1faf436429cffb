import { isRecord } from '../json/is-record';

/** What a backend may lack. One that names nothing as missing offers everything. */
export const BACKEND_FEATURES = [
  'apps',
  'appCatalog',
  'research',
  'images',
  'transcription',
  'calls',
  'minimax',
  'referrals',
  'syncToWeb',
  'mobileCompanion',
  'codeMode',
  'cloudSessions',
  'modelRouting',
  'includedUsage',
  'support',
  'publicLinks',
  'replyDetection',
  'teams',
] as const;
export type BackendFeature = (typeof BACKEND_FEATURES)[number];

/** Reads the answer of the backend's health endpoint. */
export function readMissingFeatures(answer: unknown): BackendFeature[] {
  const named: unknown = isRecord(answer) ? answer.notOffered : undefined;
  return Array.isArray(named) ? BACKEND_FEATURES.filter((feature) => named.includes(feature)) : [];
}
