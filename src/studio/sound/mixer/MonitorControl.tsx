/*
 * Draws the operator's monitoring controls: a key that toggles monitoring, a hint that offers to
 * turn it on, and a menu that picks the output. They read the monitoring model and pass each
 * change to the controller, so none of them keeps its own copy of whether monitoring is on. The
 * hint does hold state of its own: a flag in the component, and a rest time in the module that
 * outlives it.
 */
import { ChevronDown, Headphones } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button, Icon, Key, useMenu, useTicks } from '../../../ui';
import type { MonitoringModel } from './mixerViewModel';
import type { MixerController } from './useCanonicalMixer';

const SNOOZE_MS = 300_000;
const LISTENS_EVERY_MS = 200;

/** Applies to every mixer until the page is loaded again. */
let hintRestsUntil = 0;

type Props = { monitoring: MonitoringModel; controller: MixerController };

const HEARS = 'the channels whose headphones key is on, not what viewers hear';

export const MonitorKey = ({ monitoring, controller }: Props) => {
  // The key stays usable while monitoring is on, even if the last output has gone, so that the
  // operator can still turn it off.
  const { enabled, canEnable, error, outputLabel } = monitoring;
  return (
    <Key
      label="Monitor"
      title={error ?? (enabled ? `Monitoring on ${outputLabel}. You hear ${HEARS}.` : `Hear ${HEARS}`)}
      isOn={enabled}
      isForEar
      disabled={!canEnable && !enabled}
      onClick={() => controller.setMonitoring(!enabled)}
    >
      <Icon of={Headphones} />
    </Key>
  );
};

type HintProps = Props & { hasGuests: boolean; isDue: () => boolean; children: ReactNode };

/** Once a guest has talked whom the operator does not hear, a hint takes the place of the `children`. */
export const MonitorHint = ({ monitoring, controller, hasGuests, isDue, children }: HintProps) => {
  const { enabled, canEnable } = monitoring;
  const [isHinting, setHinting] = useState(false);
  useTicks(LISTENS_EVERY_MS, () => {
    // `isDue` is asked only until it first says yes. After that `isHinting` keeps the hint up on
    // later ticks, until monitoring is on, the guests are gone or a rest begins.
    const isUseful = hasGuests && !enabled && canEnable && performance.now() >= hintRestsUntil;
    setHinting(isUseful && (isHinting || isDue()));
  });
  // "Got it" at 60,000 ms rests until 360,000 ms. With infinity the comparison in the tick stays
  // false until the page is loaded again.
  const rest = (forMs: number) => {
    hintRestsUntil = performance.now() + forMs;
    setHinting(false);
  };
  if (!isHinting) return children;
  return (
    <div className="monitor-hint" role="status">
      <Icon of={Headphones} />
      <span className="grow cut">Turn on Monitor to hear your guests</span>
      <Button size="s" kind="main" onClick={() => controller.setMonitoring(true)}>
        Turn on
      </Button>
      <Button size="s" onClick={() => rest(SNOOZE_MS)}>
        Got it
      </Button>
      <Button size="s" kind="quiet" onClick={() => rest(Number.POSITIVE_INFINITY)}>
        Don't show again
      </Button>
    </div>
  );
};

export const MonitorOutput = ({
  monitoring: { enabled, outputs, outputLabel, selectedOutputId },
  controller,
}: Props) => {
  // "Off" is checked by `enabled`, not by the id, because the model keeps the selected output
  // while monitoring is off.
  const { buttonProps, menu } = useMenu('Monitoring output', [
    { label: 'Off', isChecked: !enabled, onSelect: () => controller.setMonitorOutput('') },
    'line',
    ...outputs.map(({ id, label }) => ({
      label,
      isChecked: enabled && id === selectedOutputId,
      onSelect: () => controller.setMonitorOutput(id),
    })),
  ]);
  // Has to come after `useMenu`, since a hook may not be skipped between renders.
  if (outputs.length === 0) return null;
  const name = `Monitoring output: ${outputLabel}`;
  return (
    <>
      <Button
        kind="quiet"
        size="s"
        className="monitor-output"
        icon={Headphones}
        aria-label={name}
        title={name}
        {...buttonProps}
      >
        <span className="cut">{outputLabel}</span>
        <Icon of={ChevronDown} />
      </Button>
      {menu}
    </>
  );
};
