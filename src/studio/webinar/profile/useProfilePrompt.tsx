import { useState } from 'react';
import { stableAccountId } from '../../../features/auth/session/studioSession';
import { AppModal } from '../../../ui';
import { within } from '../../broadcast';
import { useSettingsDialog, useStudioStore } from '../../runtime';

/** The service may take two seconds for any answer. */
const ANSWERS_WITHIN_MS = 3000;
const KEY = 'varnelo.varbinar.profilePrompt.off.';

const isOff = (key: string): boolean => {
  try {
    return window.localStorage.getItem(key) === '1';
  } catch {
    return false;
  }
};
const turnOff = (key: string) => {
  try {
    window.localStorage.setItem(key, '1');
  } catch {
    // Without storage, the question appears again next time.
  }
};

/** Before a room opens, suggests that the host fill in an empty profile. Render `prompt` beside the button. */
export const useProfilePrompt = () => {
  const store = useStudioStore();
  const { openSettings } = useSettingsDialog().actions;
  const [waiting, setWaiting] = useState<{ goOn: () => void } | null>(null);
  const [isSilenced, setSilenced] = useState(false);
  const key = KEY + (stableAccountId(store.getState().user) || 'anyone');

  const beforeCreate = async (goOn: () => void): Promise<void> => {
    if (isOff(key)) return goOn();
    const loading = window.varnelo?.publicProfile?.load?.({}).catch(() => undefined);
    const answer = await within(ANSWERS_WITHIN_MS, Promise.resolve(loading));
    // If the service does not answer, go on without the question.
    if (!answer?.ok || Object.values(answer.profile ?? {}).some(Boolean)) return goOn();
    setSilenced(false);
    setWaiting({ goOn });
  };
  const answer = (isFilledIn: boolean) => {
    if (isSilenced) turnOff(key);
    setWaiting(null);
    if (isFilledIn) openSettings('webinarProfile');
    else waiting?.goOn();
  };
  return {
    beforeCreate,
    prompt: waiting && (
      <AppModal
        open
        title="Fill in your webinar profile?"
        text="People in your webinar can open your profile: a short bio, your LinkedIn and your website. It takes a minute, and you can change it any time in Settings."
        acceptText="Yes, fill it in"
        declineText="No, create now"
        dontShowAgain={{ checked: isSilenced, onChange: setSilenced, label: "Don't show this again" }}
        onConfirm={() => answer(true)}
        onCancel={() => answer(false)}
      />
    ),
  };
};
