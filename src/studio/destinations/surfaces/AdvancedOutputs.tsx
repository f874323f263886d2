/*
 * Renders the page for custom RTMP output and OBS input from the studio state. It picks the RTMP
 * destinations out of the list, shows one row for each, and leaves adding and editing to the
 * broadcast hub, which it opens with RTMP requested. The input section has no working control: its
 * button is disabled, and only its last note depends on the state.
 */
import { Server } from 'lucide-react';
import { Button, Chip, PageSection, Row, SurfacePage } from '../../../ui';
import { isContributing, useStudio } from '../../runtime';
import { useDestinations } from '../createDestinations';
import { destinationStateLabel } from '../panel/rowRules';

/** Servers of one's own: the program goes to them, or comes from them. */
export const AdvancedOutputs = () => {
  // The whole state is selected because `destinationStateLabel` and `isContributing` both take it
  // as an argument.
  const state = useStudio((whole) => whole);
  const { openBroadcastHub } = useDestinations().actions;
  // Either field is enough to mark a destination as RTMP, so one with another `type` but the
  // platform `rtmp` is listed too.
  const outputs = state.destinations.filter(({ type, platform }) => type === 'rtmp' || platform === 'rtmp');
  // Used only when there is at least one output: 1 gives "1 custom RTMP destination configured.",
  // 2 gives "2 custom RTMP destinations configured."
  const count = `${outputs.length} custom RTMP destination${outputs.length === 1 ? '' : 's'} configured.`;
  // The label is computed from a copy with `enabled: false`, and selection is then added as a
  // separate suffix from the real `enabled` value.
  return (
    <SurfacePage>
      <PageSection title="Custom RTMP output">
        <p className="note">{outputs.length > 0 ? count : 'No custom RTMP destination is configured.'}</p>
        <ul className="page-list">
          {outputs.map((output) => (
            <Row
              key={output.id}
              icon={Server}
              name={output.name || 'Custom RTMP'}
              more={
                destinationStateLabel(state, { ...output, enabled: false }, undefined).label +
                (output.enabled ? ' · selected' : '')
              }
            />
          ))}
        </ul>
        <div className="pair">
          <Button onClick={() => openBroadcastHub('rtmp')}>
            {outputs.length > 0 ? 'Manage RTMP outputs' : 'Add RTMP output'}
          </Button>
        </div>
      </PageSection>
      <PageSection title="OBS / RTMP input">
        <div>
          <Chip>Unavailable</Chip>
        </div>
        <p className="note">Receive an external production through secure RTMP credentials.</p>
        <div className="pair">
          <Button disabled>Create OBS input</Button>
        </div>
        <p className="note">
          {isContributing(state)
            ? 'The OBS input is for the host only, not while you are a guest in another Studio.'
            : 'The OBS / RTMP input is not available here.'}
        </p>
      </PageSection>
    </SurfacePage>
  );
};
