import type { SettingUpdate } from '@ostral/contract/resources/config';
import { mutateResource } from '../stores/data/data-store';
import { appToast } from '../ui/app-toast';

/** Stores one application setting. Its control shows the new value once the configuration has been refetched. */
export function updateSetting(update: SettingUpdate): void {
  const showFailure = (description: string) => appToast.error('Could not save the setting', { description });
  mutateResource('config', 'update', update).then(
    (response) => response.ok || showFailure(response.error.message),
    () => showFailure('Try again.'),
  );
}
