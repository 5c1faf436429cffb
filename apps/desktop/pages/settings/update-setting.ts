/*
 * Sends one setting change to the config resource and sorts out the two ways it can fail. A
 * response with ok false becomes an error toast with the message it carries, while a rejected
 * promise goes to reportActionFailure. The caller gets nothing back, so it cannot wait for the
 * result or see a failure.
 */
import type { SettingUpdate } from '@ostral/contract/resources/config';
import { mutateResource } from '../stores/data/data-store';
import { reportActionFailure } from '../telemetry/report-action-failure';
import { appToast } from '../ui/app-toast';

const TOAST_TITLE = 'Could not save the setting';

const FAILURE_REPORTS: Partial<Record<SettingUpdate['key'], [name: string, errorType: string]>> = {
  defaultEffort: ['Failed to set default effort', 'set_default_effort_failed'],
  defaultContextWindowBeforeCompaction: [
    'Failed to set default context window before compaction',
    'set_default_context_window_before_compaction_failed',
  ],
};

/** Stores one application setting. Its control shows the new value once the configuration has been refetched. */
export function updateSetting(update: SettingUpdate): void {
  // Keys without an entry above share this general name and error type.
  const [name, errorType] = FAILURE_REPORTS[update.key] ?? ['Failed to save setting', 'setting_save_failed'];
  mutateResource('config', 'update', update).then(
    (response) => response.ok || appToast.error(TOAST_TITLE, { description: response.error.message }),
    (error: unknown) => reportActionFailure(name, errorType, error, TOAST_TITLE),
  );
}
