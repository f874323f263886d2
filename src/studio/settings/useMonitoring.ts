import { useStudio } from '../runtime';
import { monitoringStatusCopy } from './monitoringStatus';

/** The operator's monitoring output. The state keeps the selected device while monitoring is off. */
export const useMonitoring = () => {
  const speakers = useStudio((state) => state.speakers);
  const selectedId = useStudio((state) => (state.monitoringEnabled ? state.selectedSpeakerId : ''));
  const monitoring = useStudio((state) => state.outputMonitoring);
  const selected = speakers.find(({ deviceId }) => deviceId === selectedId);
  return {
    speakers,
    selectedId,
    label: selected?.label ?? '',
    phase: monitoring.phase,
    ...monitoringStatusCopy(monitoring, selected?.label ?? ''),
  };
};
