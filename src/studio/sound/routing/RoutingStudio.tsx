/*
 * Shows the routing dialog while there is a request for it, and lets the operator switch between
 * the picture and the table. Both views get the same model, controller and guests, so they
 * describe the same routing. Closing goes through the sound actions, which clear the request and
 * so unmount everything here.
 */
import './routing.css';
import { useId, useState } from 'react';
import { useStore } from '../../../store';
import { DialogFrame, DialogHead, Segments } from '../../../ui';
import { useSound } from '../createSound';
import { useMixerGuests } from '../groupsPanel/mixerGuests';
import { useCanonicalMixer } from '../mixer/useCanonicalMixer';
import { RoutingFlow } from './RoutingFlow';
import { RoutingTable } from './RoutingTable';

const HINTS = {
  flow: 'Pick a source or a listener to see where the sound goes.',
  table: 'Rows are what is heard, columns are who hears it. Click a cell to switch it.',
};

const OpenRoutingStudio = ({ source }: { source: string }) => {
  const id = useId();
  // Only the chosen view is mounted, so picks in the flow and open groups in the table are lost on
  // a switch.
  const [view, setView] = useState<'flow' | 'table'>('flow');
  const { closeRouting } = useSound().actions;
  const { model, controller } = useCanonicalMixer();
  const given = { ...useMixerGuests(), model, controller, source };
  return (
    <DialogFrame labelledBy={id} className="routing" onClose={closeRouting}>
      <DialogHead id={id} title="Routing" note="Who hears what" closeLabel="Close routing" onClose={closeRouting} />
      <div className="routing__bar">
        <Segments
          label="View"
          options={[
            { value: 'flow', label: 'Flow' },
            { value: 'table', label: 'Table' },
          ]}
          value={view}
          onChange={setView}
        />
        <span className="note">{HINTS[view]}</span>
      </div>
      {view === 'flow' ? <RoutingFlow {...given} /> : <RoutingTable {...given} />}
    </DialogFrame>
  );
};

/** The dialog that shows and sets who hears what. */
export const RoutingStudio = () => {
  // The key makes a request for another source mount the dialog anew. The views read `source` only
  // for their initial state in part, so without the key, old picks and folds would stay.
  const request = useStore(useSound().routingRequest, (state) => state);
  return request && <OpenRoutingStudio key={request.source} source={request.source} />;
};
