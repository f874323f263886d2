/*
 * Holds samples that move or react, for trying out speed, focus and failures. The mixer combines
 * twenty animated strips with a log that is written to all the time, and counts its own renders on
 * the root element. The other two keep their open dialogs or the current notice in state, so
 * closing, stacking and replacing really happen.
 */
import { Headphones } from 'lucide-react';
import { Profiler, useEffect, useState } from 'react';
import { createEventLog } from '../studio/logs';
import type { StudioNotice } from '../studio/runtime';
import { NoticeModalHost } from '../studio/workspace/cards';
import { AskDialog, Button, Dialog, Icon, Key, MenuButton, MixerStrip, TextField } from '../ui';

const nothing = () => {};

/** Made-up levels, different for each channel. */
const sampleLevel = (strip: number, channel: number) => {
  // Time comes from the clock and not from state, so the levels move without a render of React.
  const now = performance.now() / 1000;
  // The two waves add at most 0.38 to 0.55, so the level stays between 0.17 and 0.93. The peak is
  // at most 0.99, and the limit of 1 matters only if the waves are made larger.
  const level = 0.55 + 0.3 * Math.sin(now * (2 + strip * 0.37) + channel * 0.4) + 0.08 * Math.sin(now * 23 + strip);
  return { level, peak: Math.min(1, level + 0.06) };
};

/**
 * Place 75 is 0.0 dB and each step is 0.4 dB, so 100 gives 10.0 dB and 0 gives -30.0 dB. `parse`
 * in `Channel` is the inverse: a typed -6 becomes place 60. Change both together, or a typed value
 * will land in the wrong place.
 */
const decibels = (place: number) => `${((place - 75) * 0.4).toFixed(1)} dB`;

const Channel = ({ strip }: { strip: number }) => {
  // Each strip has its own gain, so moving one fader renders that strip and not its neighbours. It
  // starts at 75, which is 0.0 dB.
  const [gain, setGain] = useState(75);
  return (
    <MixerStrip
      name={`Channel ${strip + 1}`}
      readLevel={(channel) => sampleLevel(strip, channel)}
      fader={{ value: gain, onChange: setGain, step: 'any', format: decibels, parse: (typed) => typed / 0.4 + 75 }}
      keys={
        <Key label={`Monitor channel ${strip + 1}`} isOn={false} isForEar>
          <Icon of={Headphones} />
        </Key>
      }
    />
  );
};

/** Writes five hundred log lines a second, like a broadcast in trouble. */
const BusyLog = () => {
  useEffect(() => {
    const log = createEventLog({ show: nothing, isLive: () => true });
    // Ten lines every 20 milliseconds make the five hundred a second. Timers can fire late, so the
    // real rate may be lower.
    const timer = setInterval(() => {
      for (let line = 0; line < 10; line += 1) log.addLog(`[sample] line=${line}`);
    }, 20);
    return () => {
      // The timer stops before the flush, so no line can be added after the log has been written
      // out for the last time.
      clearInterval(timer);
      log.flush();
    };
  }, []);
  return null;
};

/** Twenty moving channels. The root element counts the renders for the tests. */
export const BusyMixer = () => (
  <main className="busy-mixer">
    <BusyLog />
    <section className="panel" aria-label="Audio">
      <Profiler
        id="mixer"
        onRender={() => {
          // The count goes straight to the document and not into state, because a state change
          // here would cause another render and the count would never rest.
          const root = document.documentElement;
          // Data attributes hold text, so the old value is turned into a number first; a missing
          // one counts as 0 and the first render writes `1`.
          root.dataset.renders = String(Number(root.dataset.renders ?? 0) + 1);
        }}
      >
        <div className="mixer">
          {Array.from({ length: 20 }, (_, strip) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the number identifies a strip.
            <Channel key={strip} strip={strip} />
          ))}
        </div>
      </Profiler>
    </section>
  </main>
);

/** A dialog that opens another one, over a page with a menu. For trying focus, Escape and dragging. */
export const Layers = () => {
  // Two separate flags, so the question about deleting can open from the menu alone or on top of
  // the edit dialog. Closing the question clears only its own flag and leaves the edit dialog open
  // underneath.
  const [isRenaming, setRenaming] = useState(false);
  const [isDeleting, setDeleting] = useState(false);
  const [name, setName] = useState('Interview');
  // Counts presses of the button on the page behind the dialogs, which shows whether a click got
  // through to it.
  const [presses, setPresses] = useState(0);
  return (
    <main className="layers">
      <div className="layers__keys">
        <Button onClick={() => setRenaming(true)}>Edit scene</Button>
        <MenuButton
          label="More actions for the scene"
          entries={[
            { label: 'Edit scene', onSelect: () => setRenaming(true) },
            { label: 'Duplicate', isDisabled: true, onSelect: nothing },
            { label: 'Move up', onSelect: nothing },
            { label: 'Delete', isDanger: true, onSelect: () => setDeleting(true) },
          ]}
        />
      </div>
      <Button className="layers__page" kind="quiet" onClick={() => setPresses(presses + 1)}>
        Pressed {presses} times
      </Button>
      {isRenaming && (
        <Dialog
          title="Edit scene"
          note="Its name is shown in the rundown."
          style={{ width: 440 }}
          onClose={() => setRenaming(false)}
          foot={
            <>
              <Button onClick={() => setDeleting(true)}>Delete…</Button>
              <Button kind="main" onClick={() => setRenaming(false)}>
                Save
              </Button>
            </>
          }
        >
          <TextField autoFocus label="Name" value={name} onChange={setName} />
        </Dialog>
      )}
      {isDeleting && (
        <AskDialog
          title="Delete scene?"
          text="This cannot be undone."
          onClose={() => setDeleting(false)}
          foot={
            <>
              <Button data-first-focus onClick={() => setDeleting(false)}>
                Keep scene
              </Button>
              <Button kind="danger" onClick={() => setDeleting(false)}>
                Delete scene
              </Button>
            </>
          }
        />
      )}
    </main>
  );
};

/** A notice whose folder cannot be opened, and the one that follows it. */
export const FailingNotice = () => {
  // The current notice, or null for none. The host gets the setter as `showNoticeModal`, so a new
  // notice takes the place of the old one, and closing sets null and removes the host. Revealing
  // the recording resolves to `ok: false` with a message rather than throwing, which is what leads
  // to the second notice.
  const [notice, setNotice] = useState<StudioNotice | null>({
    title: 'Recording saved',
    text: 'Harbour Nights 20-55-04.mp4',
    acceptText: 'Show in folder',
    action: { kind: 'reveal-recording', filePath: 'Harbour Nights 20-55-04.mp4' },
  });
  return (
    <main>
      {notice && (
        <NoticeModalHost
          notice={notice}
          closeNoticeModal={() => setNotice(null)}
          showNoticeModal={setNotice}
          reveal={{ snapshot: undefined, recording: async () => ({ ok: false, message: 'The file was moved.' }) }}
        />
      )}
    </main>
  );
};
