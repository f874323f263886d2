/*
 * Two surfaces built from the same status line and list of figures: one reports the format being
 * sent, the other starts and ends the broadcast. Both read the Studio state through selectors and
 * change nothing in it directly. The controls hand each press to the UI actions, which open the
 * preflight or request the end.
 */
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { Button, Chip, counted } from '../../../ui';
import { sentQuality } from '../../broadcast';
import { isSelected, receivingCount } from '../../destinations';
import { isBroadcasting, type StudioState, useStudio } from '../../runtime';
import { useStudioUi } from '../../selection';

const selectedCount = ({ destinations }: StudioState): number => destinations.filter(isSelected).length;

type StatusProps = { label: string; detail: string; isLive: boolean; isWaiting?: boolean };

/**
 * Being live wins over waiting: the chip is lit with the air tally when live, and shows the alert
 * tally only if it is waiting and not live.
 */
const Status = ({ label, detail, isLive, isWaiting = false }: StatusProps) => (
  <p className="output__status" role="status">
    <Chip size="l" isLit={isLive} tally={isLive ? 'air' : isWaiting ? 'alert' : undefined}>
      {label}
    </Chip>
    <span className="note">{detail}</span>
  </p>
);

/**
 * Each name serves as label and as React key, so the names within one list are unique by being
 * object keys. Rows appear in the order in which the caller writes them.
 */
const Figures = ({ of }: { of: Record<string, string | number> }) => (
  <dl className="figures">
    {Object.entries(of).map(([name, value]) => (
      <div key={name}>
        <dt className="note">{name}</dt>
        <dd className="health__value">{value}</dd>
      </div>
    ))}
  </dl>
);

/** The format in which the program is sent. */
export const OutputSurface = () => {
  const isVero = useStudio((state) => state.isVero);
  const quality = useStudio(sentQuality);
  const encoder = useStudio((state) => state.streamMetrics.encoder);
  const route = useStudio(({ studioScreenMode }) => (studioScreenMode === 'studio' ? 'Vero bus' : 'Vero canvas'));
  // Counts the destinations that receive, whereas the controls below count those that are
  // selected.
  const receiving = useStudio(receivingCount);
  return (
    <div className="output scroll">
      <p className="note">The exact video and audio route used by the owner Studio.</p>
      <Status
        label={isVero ? 'VERO' : 'READY'}
        detail={isVero ? counted(receiving, 'active destination') : 'Production is not live'}
        isLive={isVero}
      />
      <Figures
        of={{
          'Vero route': route,
          Video: `${quality.resolution} at ${quality.fps} fps`,
          Audio: `${quality.audioBitrate} kbps`,
          ...(encoder && { Encoder: encoder }),
        }}
      />
    </div>
  );
};

/** Starts and ends the broadcast. The main window asks for confirmation. */
export const VeroControlsSurface = () => {
  const { openSurface, requestEndVero } = useStudioUi();
  const isStarting = useStudio((state) => state.isStartingVero);
  const isVero = useStudio((state) => state.isVero);
  /** Includes a recovery. */
  const isRunning = useStudio(isBroadcasting);
  const selected = useStudio(selectedCount);
  // A recording in progress comes before the setting, so it still reads "Recording" if
  // recordLocally is switched off meanwhile.
  const recording = useStudio(({ isRecordingLocal, recordLocally }) => {
    if (isRecordingLocal) return 'Recording';
    return recordLocally ? 'Armed' : 'Off';
  });
  // Running without being on Vero means that the broadcast is being recovered, and the chip then
  // shows the alert tally.
  const restingLabel = isRunning ? 'RESTARTING' : 'READY';
  // Starting comes first, then Vero, then the resting label. With isStarting and isVero both true,
  // the chip reads STARTING but is lit as live.
  const label = isStarting ? 'STARTING' : isVero ? 'VERO' : restingLabel;
  return (
    <>
      <div className="output scroll">
        <p className="note">Go live, or end your broadcast.</p>
        <Status
          label={label}
          detail={selected > 0 ? counted(selected, 'selected destination') : 'Select a destination in the main Studio'}
          isLive={isVero}
          isWaiting={isRunning && !isVero}
        />
        <Figures
          of={{
            'Selected destinations': selected,
            ...(readStudioCapabilities().localRecording && { 'Local recording': recording }),
          }}
        />
      </div>
      <footer className="dialog__foot">
        <Button kind="main" disabled={isRunning || selected === 0} onClick={() => openSurface('broadcast-preflight')}>
          {isStarting ? 'Starting…' : 'Go live'}
        </Button>
        <Button kind="air" disabled={!isRunning} onClick={requestEndVero}>
          End broadcast
        </Button>
      </footer>
    </>
  );
};
