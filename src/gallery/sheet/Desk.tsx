/*
 * Shows measuring displays and docked or floating panels at rest on fixed figures. The meters and
 * rulers take a read function, which here returns a constant, so they hold still; both curves are
 * drawn from the one RATES series. The dock sample imitates a pointer and a drop target with class
 * names, and its tab choice is the sole state.
 */
import { PanelBottomClose, SquareArrowOutUpRight, X } from 'lucide-react';
import { useState } from 'react';
import { Curve, EmptyState, IconButton, Meter, Panel, Progress, Ruler, Tabs } from '../../ui';
import { Line, Part } from './Part';

/** Steady values with one dip. */
const RATES = Array.from({ length: 60 }, (_, second) => {
  // A triangle centred on second 40: 1 at its point, 0.5 at second 42, and 0 from second 36 back
  // and from 44 on. Math.max stops it going negative, which would raise the curve elsewhere.
  const dip = Math.max(0, 1 - Math.abs(second - 40) / 4);
  // Two sine waves of different pace add at most 0.45 either way, so the line wavers around 6. At
  // second 40 the dip takes off 3 and the result is about 2.7. Every value fits the 0 to 8 range
  // of the curves.
  return 6 + Math.sin(second * 1.7) * 0.25 + Math.sin(second * 0.4) * 0.2 - dip * 3;
});

/**
 * The low curve halves the same series, which keeps it below 3.3 and so well under the aim of 6.
 */
export const MeasuresPart = () => (
  <Part title="Measures" columns={5}>
    <Line legend="Plan, on air">
      <Ruler className="grow" tally="air" read={() => 81} marks={12} />
    </Line>
    <Line legend="Plan, nearly over">
      <Ruler className="grow" tally="alert" read={() => 96} marks={12} />
    </Line>
    <Line legend="Progress">
      <Progress className="grow" label="Saving the clip" percent={38} />
    </Line>
    <Line legend="Level">
      <div className="grow">
        <Meter label="Microphone level" isLying read={() => ({ level: 0.72, peak: 0.84 })} />
      </div>
    </Line>
    <Line legend="Curve">
      <Curve className="grow" values={RATES} range={[0, 8]} aim={6} />
    </Line>
    <Line legend="Curve, too low">
      <Curve className="grow" tally="alert" values={RATES.map((rate) => rate / 2)} range={[0, 8]} aim={6} />
    </Line>
  </Part>
);

/**
 * Choosing a tab moves the selection but leaves the panel's text as it is, since the body does not
 * read the state.
 */
export const Dock = () => {
  const [tab, setTab] = useState<'chat' | 'audience'>('chat');
  return (
    <Part title="Dock" columns={12}>
      <div className="dockdemo">
        <div className="split">
          <Panel
            label="Chat"
            className="grow"
            tabs={
              <Tabs
                label="Panels"
                className="grow"
                tabs={[
                  { id: 'chat', label: 'Chat' },
                  { id: 'audience', label: 'Audience' },
                ]}
                selected={tab}
                onSelect={setTab}
              />
            }
            actions={<IconButton icon={SquareArrowOutUpRight} label="Open Chat in its own window" />}
          >
            <EmptyState text="Two panels in one stack. The seam beside it is under the pointer." />
          </Panel>
          <hr className="split__seam is-hover" />
          <Panel label="Sources" className="grow panel--drop" />
        </div>
        <Panel
          label="Stream health"
          isFloating
          data-floating-panel
          actions={
            <>
              <IconButton icon={PanelBottomClose} label="Dock" />
              <IconButton icon={X} label="Close" />
            </>
          }
        >
          <EmptyState text="A floating panel" />
        </Panel>
      </div>
    </Part>
  );
};
