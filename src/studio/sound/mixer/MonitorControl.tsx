import { ChevronDown, Headphones } from 'lucide-react';
import { useRef, useState } from 'react';
import { Button, Icon, isCovered, Key, Notice, useMenu, useTicks } from '../../../ui';
import type { MonitoringModel } from './mixerViewModel';
import type { MixerController } from './useCanonicalMixer';

const SNOOZE_MS = 300_000;
const LISTENS_EVERY_MS = 200;

/** Applies to every mixer until the page is loaded again. */
let hintRestsUntil = 0;

type Props = { monitoring: MonitoringModel; controller: MixerController };

export const MonitorKey = ({ monitoring, controller, isGuestTalking }: Props & { isGuestTalking: () => boolean }) => {
  const { enabled, canEnable, error, outputLabel } = monitoring;
  const key = useRef<HTMLButtonElement>(null);
  const hint = useRef<HTMLDivElement>(null);
  const [isHinting, setHinting] = useState(false);

  useTicks(LISTENS_EVERY_MS, () => {
    if (!key.current) return;
    // The hint lies above everything, even above the full mixer, which has a hint of its own.
    if (enabled || !canEnable || isCovered(key.current)) setHinting(false);
    else if (performance.now() >= hintRestsUntil && isGuestTalking()) setHinting(true);
    hint.current?.showPopover({ source: key.current });
  });
  const rest = (forMs: number) => {
    hintRestsUntil = performance.now() + forMs;
    setHinting(false);
  };

  return (
    <>
      <Key
        ref={key}
        label="Monitor"
        title={error ?? (enabled ? `Monitoring on ${outputLabel}` : 'Hear Vero')}
        isOn={enabled}
        isForEar
        disabled={!canEnable && !enabled}
        onClick={() => controller.setMonitoring(!enabled)}
      >
        <Icon of={Headphones} />
      </Key>
      {isHinting && !enabled && (
        <div ref={hint} className="monitor-hint" popover="manual">
          <Notice icon={Headphones} title="Turn on Monitor to hear your guests">
            <Button size="s" kind="main" onClick={() => controller.setMonitoring(true)}>
              Turn on
            </Button>
            <Button size="s" onClick={() => rest(SNOOZE_MS)}>
              Got it
            </Button>
            <Button size="s" kind="quiet" onClick={() => rest(Number.POSITIVE_INFINITY)}>
              Don't show again
            </Button>
          </Notice>
        </div>
      )}
    </>
  );
};

export const MonitorOutput = ({
  monitoring: { enabled, outputs, outputLabel, selectedOutputId },
  controller,
}: Props) => {
  const { buttonProps, menu } = useMenu('Monitoring output', [
    { label: 'Off', isChecked: !enabled, onSelect: () => controller.setMonitorOutput('') },
    'line',
    ...outputs.map(({ id, label }) => ({
      label,
      isChecked: enabled && id === selectedOutputId,
      onSelect: () => controller.setMonitorOutput(id),
    })),
  ]);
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
