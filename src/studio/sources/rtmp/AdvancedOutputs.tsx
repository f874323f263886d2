/*
 * Shows the page for custom RTMP: the operator's own output servers first, then the input that an
 * encoder sends to. Both sections read the studio state and leave creating and editing to dialogs
 * opened elsewhere. The input section also refreshes the encoder's status and copies its
 * credentials.
 */
import { Cable, Server } from 'lucide-react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { desktopOnlyReason } from '../../../config/studioRuntime';
import { Button, Chip, copyTextToClipboard, PageSection, Row, SurfacePage } from '../../../ui';
import { destinationStateLabel, useDestinations } from '../../destinations';
import { useAction, useGuests } from '../../guests';
import { type EncoderRecord, findRtmpInput, rtmpInputStatusText } from '../../remote';
import { isContributing, type StudioState, useStudio } from '../../runtime';
import { useSourceDialogs } from '../createSourceDialogs';

/**
 * An empty string means that nothing blocks the input. Being a guest is checked first, so that
 * reason wins when the runtime also lacks RTMP ingest. The result disables the button, and serves
 * as its tooltip and as the note below it.
 */
const blockerOf = (state: StudioState): string => {
  if (isContributing(state)) return 'You are a guest in another show. Only its host can add an RTMP input.';
  return readStudioCapabilities().thirdPartyRtmpIngest ? '' : desktopOnlyReason('The RTMP input');
};

/**
 * The empty defaults only stand in for absent fields. The copy button stays disabled until both
 * the server and the key exist, so a half-filled text is not copied from there.
 */
const copyCredentials = ({ ingestServerUrl = '', streamKey = '' }: EncoderRecord): Promise<void> =>
  copyTextToClipboard(`Server: ${ingestServerUrl}\nStream Key: ${streamKey}`);

const EncoderInput = () => {
  const blocker = useStudio(blockerOf);
  const input = useStudio(({ relays }) => findRtmpInput(relays));
  const { refreshObsRtmpStatus } = useGuests().actions;
  const { openSourceDialog } = useSourceDialogs().actions;
  // The key is compared with the names given to run, so each button is disabled while its own
  // action holds the key, and the other stays usable.
  const { key, error, run } = useAction('The output action failed.');
  return (
    <PageSection title="RTMP input">
      {error && (
        <p className="field__error" role="alert">
          {error}
        </p>
      )}
      {!readStudioCapabilities().thirdPartyRtmpIngest && (
        <div>
          <Chip>Unavailable</Chip>
        </div>
      )}
      <p className="note">Bring in video from OBS or another encoder.</p>
      {input && (
        <ul className="page-list">
          <Row icon={Cable} name={input.name} more={rtmpInputStatusText(input)}>
            <Button
              disabled={!input.streamId || key === 'refresh'}
              onClick={() => run('refresh', refreshObsRtmpStatus)}
            >
              Refresh
            </Button>
            <Button
              disabled={!input.streamKey || !input.ingestServerUrl || key === 'copy'}
              onClick={() => run('copy', () => copyCredentials(input))}
            >
              Copy credentials
            </Button>
          </Row>
        </ul>
      )}
      <div className="pair">
        <Button disabled={blocker !== ''} title={blocker || undefined} onClick={() => openSourceDialog('rtmp')}>
          {input ? 'Open RTMP input' : 'Create RTMP input'}
        </Button>
      </div>
      {blocker && <p className="note">{blocker}</p>}
    </PageSection>
  );
};

/** The operator's own RTMP servers, and the input for an encoder. */
export const AdvancedOutputs = () => {
  // The whole state is selected because destinationStateLabel takes it as an argument.
  const state = useStudio((whole) => whole);
  const { openBroadcastHub } = useDestinations().actions;
  // Either field is enough to make a destination count as custom RTMP. Its label is requested with
  // enabled set to false, and the real flag only adds the word selected.
  const outputs = state.destinations.filter(({ type, platform }) => type === 'rtmp' || platform === 'rtmp');
  const count = `${outputs.length} custom RTMP destination${outputs.length === 1 ? '' : 's'} configured.`;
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
      <EncoderInput />
    </SurfacePage>
  );
};
