/*
 * Puts the account page together: who is signed in, the forms for personal details, and the scene
 * that Studio opens with. The parts share the `user` in the studio store, which is refreshed when
 * the page mounts, so they first show what is already there and then follow the update.
 */
import { useEffect } from 'react';
import { Select, Setting } from '../../../ui';
import { accountLineOf, displayNameOf, useAccount } from '../../account';
import { isAtWork, useStudio } from '../../runtime';
import { useCanvas } from '../../scenes';
import { PersonalInfoForm } from './PersonalInfoForm';

const Identity = () => {
  const user = useStudio((state) => state.user);
  // An empty name falls back twice below: to 'P' for the initial and to a text for the heading.
  const name = displayNameOf(user);
  return (
    <section className="settings__identity" aria-label="User profile">
      <span className="face">
        {user?.pictureURL ? <img src={user.pictureURL} alt="" /> : (name || 'P').charAt(0).toUpperCase()}
      </span>
      <div>
        <strong>{name || 'Profile unavailable'}</strong>
        <p className="note">{accountLineOf(user) || 'Account details unavailable'}</p>
      </div>
    </section>
  );
};

/** Choosing a scene also opens it on the canvas, which may be on air. */
const DefaultScene = () => {
  const scenes = useStudio((state) => state.scenes);
  // No separate default is kept here: the select shows the active scene, and choosing another one
  // makes that active.
  const activeScene = useStudio((state) => state.activeScene);
  const isLocked = useStudio(isAtWork);
  const { setActiveScene } = useCanvas().actions;
  return (
    <Setting
      name="Default scene"
      note={
        isLocked
          ? 'Locked until the current broadcast, webinar or recording ends: choosing a scene would show it at once.'
          : 'Opened automatically when Studio starts.'
      }
    >
      <Select
        label="Default scene"
        hideLabel
        disabled={isLocked}
        options={scenes.map(({ id, name }) => ({ value: id, label: name || id }))}
        value={activeScene}
        onChange={setActiveScene}
      />
    </Setting>
  );
};

export const AccountSettings = () => {
  const { refreshUserProfile } = useAccount().actions;
  // `void` discards the promise, because an effect may return only a cleanup function or nothing.
  useEffect(() => void refreshUserProfile(), [refreshUserProfile]);
  return (
    <>
      <Identity />
      <PersonalInfoForm host={window.varnelo?.account} />
      <DefaultScene />
    </>
  );
};
