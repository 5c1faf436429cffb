/*
 * Keeps one module-wide list of the features the backend lacks. It starts empty, so each feature
 * counts as offered until a list is set.
 */
import type { BackendFeature } from '@ostral/core/backend/backend-features';

let missing: readonly BackendFeature[] = [];

export function getMissingBackendFeatures(): readonly BackendFeature[] {
  return missing;
}

/** Answers whether anything changed. */
export function setMissingBackendFeatures(features: readonly BackendFeature[]): boolean {
  // The order of the two lists does not count.
  const isSame = features.length === missing.length && features.every((feature) => missing.includes(feature));
  missing = features;
  return !isSame;
}

export function isOfferedByBackend(feature: BackendFeature): boolean {
  return !missing.includes(feature);
}
