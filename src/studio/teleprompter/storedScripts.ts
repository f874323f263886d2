/*
 * Reads and writes the scripts, the settings and the unsaved draft as one JSON entry in the
 * storage. Loading checks each part on its own, so one damaged part does not cost the others, and
 * passes the scripts through the same normalizing and limits as edits. Neither loading nor storing
 * throws when the storage itself fails.
 */
import { fieldsOf, isRecord } from '../../../bridge/reading';
import { type Draft, newestScripts, normalizeScript, normalizeScriptText, type Script } from './scripts';
import { normalizeSettings, type TeleprompterSettings } from './settings';

const KEY = 'varnelo-teleprompter-v1';

export type StoredScripts = {
  scripts: Script[];
  activeScriptId: string | null;
  settings: TeleprompterSettings;
  draft: Draft | undefined;
};
export type ScriptStorage = Pick<Storage, 'getItem' | 'setItem'>;

/**
 * Returns a list of one or none, so that `flatMap` drops unreadable entries. An id and a text are
 * required; a missing name or date is replaced.
 */
const readScript = (value: unknown): Script[] => {
  if (!isRecord(value)) return [];
  const { id, name, text, updatedAt } = value;
  if (typeof id !== 'string' || !id || typeof text !== 'string') return [];
  return [
    normalizeScript({
      id,
      name: typeof name === 'string' ? name : '',
      text,
      updatedAt: Number.isFinite(updatedAt) ? Number(updatedAt) : 0,
    }),
  ];
};

const readDraft = (value: unknown): Draft | undefined => {
  if (!isRecord(value)) return undefined;
  const { id, name, text } = value;
  if (typeof id !== 'string' || !id || typeof name !== 'string' || typeof text !== 'string') return undefined;
  // The name stays as typed, because the draft is still being edited. Only the text is normalized.
  return { id, name, text: normalizeScriptText(text) };
};

const parse = (text: string | null): Record<string, unknown> => {
  // An entry that does not exist yet reads as an empty object. Broken JSON throws, which
  // `loadScripts` catches.
  const value: unknown = JSON.parse(text ?? '{}');
  return fieldsOf(value);
};

/** Leaves out what cannot be read, and keeps the rest. */
export const loadScripts = (storage: ScriptStorage): StoredScripts => {
  let stored: Record<string, unknown> = {};
  try {
    stored = parse(storage.getItem(KEY));
  } catch {
    // The teleprompter then starts empty.
  }
  const scripts = newestScripts((Array.isArray(stored.scripts) ? stored.scripts : []).flatMap(readScript));
  // The active script may be gone or cut from the list. The newest one then takes its place.
  const active = scripts.find(({ id }) => id === stored.activeScriptId) ?? scripts[0];
  return {
    scripts,
    activeScriptId: active?.id ?? null,
    settings: normalizeSettings(fieldsOf(stored.settings)),
    draft: readDraft(stored.draft),
  };
};

/** Returns false if there is no space left. */
export const storeScripts = (
  storage: ScriptStorage,
  { scripts, activeScriptId, settings, draft }: StoredScripts,
): boolean => {
  try {
    // `JSON.stringify` leaves out an undefined draft, which loads as undefined again.
    storage.setItem(KEY, JSON.stringify({ scripts, activeScriptId, settings, draft }));
    return true;
  } catch {
    return false;
  }
};
