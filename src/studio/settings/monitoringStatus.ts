/*
 * Turns the phase of the monitoring output into the texts and the health flag that the settings
 * show. It is a pure function of the phase, an optional message and the device label.
 */
import type { MonitoringSnapshot } from '../sound';

export type MonitoringStatus = { status: string; description: string; valuePrefix: string; healthy: boolean };

/** The texts that describe the monitoring output. */
export const monitoringStatusCopy = (
  { phase, message }: Pick<MonitoringSnapshot, 'phase' | 'message'>,
  outputLabel: string,
): MonitoringStatus => {
  const output = outputLabel || 'the selected output';
  // Spread first in the other phases, so a later valuePrefix replaces the empty one; 'off' keeps
  // it empty.
  const troubled = { healthy: false, valuePrefix: '' };
  // There is no default case: under strict type checks, a new phase without a case fails to
  // compile.
  switch (phase) {
    case 'active':
      return {
        status: 'Monitoring active',
        description: `You hear the channels whose headphones key is on, through ${output}.`,
        valuePrefix: '',
        healthy: true,
      };
    case 'starting':
      return {
        ...troubled,
        status: 'Switching output…',
        description: `Switching to ${output}.`,
        valuePrefix: 'Switching…',
      };
    case 'unsupported':
      return {
        ...troubled,
        status: 'Output selection unsupported',
        description: message || 'This browser cannot route audio to a selected output device.',
        valuePrefix: 'Unsupported -',
      };
    case 'error':
      return {
        ...troubled,
        status: 'Monitoring error',
        description: message || 'The selected monitoring output could not be started.',
        valuePrefix: 'Error -',
      };
    // Ignores both the message and the output.
    case 'off':
      return {
        ...troubled,
        status: 'Monitoring off',
        description: 'Select an output to hear the channels whose headphones key is on in the mixer.',
      };
  }
};
