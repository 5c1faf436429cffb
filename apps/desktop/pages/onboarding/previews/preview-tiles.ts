/*
 * Connects preview ids, which are plain strings, to the components that draw them. The components
 * share one props type, so a caller can render whichever it gets in the same way.
 */
import type { ComponentType } from 'react';
import { AddressCheckPreview } from './address-check-preview';
import { CalendarMailPreview } from './calendar-mail-preview';
import { CardPickPreview } from './card-pick-preview';
import { ContactListPreview } from './contact-list-preview';
import { DataReportPreview } from './data-report-preview';
import { FileSortPreview } from './file-sort-preview';
import { PeopleBriefPreview } from './people-brief-preview';
import { PipelineFilterPreview } from './pipeline-filter-preview';
import { ResearchStackPreview } from './research-stack-preview';
import { SubscriptionScanPreview } from './subscription-scan-preview';
import { TaskChecklistPreview } from './task-checklist-preview';
import { WeekColumnsPreview } from './week-columns-preview';
import type { PreviewTileProps } from './workflow-preview';

/**
 * The compiler does not check ids against the workflows that use them, so renaming a key here
 * leaves an old `previewId` without a picture. In a Map, an id such as "constructor" finds nothing
 * inherited.
 */
const PREVIEW_TILES = new Map<string, ComponentType<PreviewTileProps>>([
  ['address-check', AddressCheckPreview],
  ['calendar-mail', CalendarMailPreview],
  ['card-pick', CardPickPreview],
  ['contact-list', ContactListPreview],
  ['data-report', DataReportPreview],
  ['file-sort', FileSortPreview],
  ['people-brief', PeopleBriefPreview],
  ['pipeline-filter', PipelineFilterPreview],
  ['research-stack', ResearchStackPreview],
  ['subscription-scan', SubscriptionScanPreview],
  ['task-checklist', TaskChecklistPreview],
  ['week-columns', WeekColumnsPreview],
]);

/** The illustration that a workflow names with its `previewId`. */
export function previewTileFor(id: string): ComponentType<PreviewTileProps> | undefined {
  // Matches exactly, case included. An unknown id gives undefined, which the caller must handle
  // before rendering.
  return PREVIEW_TILES.get(id);
}
