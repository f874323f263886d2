/*
 * Opens, switches and closes the settings through two store fields. Closing keeps the section, but
 * opening without an argument returns to "stream".
 */
import { patch, type Store } from '../../store';
import { createArea } from './areas';
import type { StudioState } from './state';

export const createSettingsDialog = (store: Store<StudioState>) => ({
  openSettings: (settingsSection = 'stream') => patch(store, { settingsOpen: true, settingsSection }),
  setSettingsSection: (settingsSection: string) => patch(store, { settingsSection }),
  closeSettings: () => patch(store, { settingsOpen: false }),
});
export const useSettingsDialog = createArea<{ actions: ReturnType<typeof createSettingsDialog> }>('settingsDialog');
