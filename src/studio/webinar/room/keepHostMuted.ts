import { type Store, watch } from '../../../store';
import { withMicrophonesMuted } from '../../broadcast';
import { isWebinarOpen } from '../../guests';
import { isHoldingWebinar, type Notices, type StudioState } from '../../runtime';
import { isHostMuted } from '../../sound';

const partOf = (state: StudioState): 'holds it' | 'looks in' | 'none' => {
  if (isHoldingWebinar(state)) return 'holds it';
  return state.system === 'varbinar' && isWebinarOpen(state) ? 'looks in' : 'none';
};

/**
 * The host's computer may be cut off during a closed session. This Studio then goes on with the webinar, and its
 * microphones stand open, perhaps in the same room.
 */
export const keepHostMuted = (store: Store<StudioState>, { showNoticeModal }: Pick<Notices, 'showNoticeModal'>) =>
  watch(store, partOf, (part, before) => {
    const state = store.getState();
    if (part !== 'holds it' || before !== 'looks in') return;
    if (!state.remoteProduction?.hostMicMuted || isHostMuted(state)) return;
    store.update(withMicrophonesMuted);
    showNoticeModal({
      title: 'Your microphones are muted',
      text: 'This Studio now leads the webinar. The host was muted on the other computer.',
    });
  });
