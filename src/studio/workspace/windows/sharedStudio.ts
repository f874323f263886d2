import { MODAL_DIALOG } from '../../../ui';
import { type StudioRuntime, watch } from '../../runtime';
import type { WorkspaceUi } from '../../selection';
import { useWorkspaceLayout } from '../frame/useWorkspaceLayout';

/** What the main window shares with the windows that it has opened. */
export type SharedStudio = {
  runtime: StudioRuntime;
  ui: WorkspaceUi;
  /** Sends an event to the main window's page. */
  dispatch: (name: string, detail: unknown) => void;
};

declare global {
  interface Window {
    varneloStudio?: SharedStudio;
  }
}

/** A dialog of the main window that opens this soon after a press in another window is its result. */
const ANSWERS_WITHIN_MS = 2000;

const isPlain = (value: object): boolean => {
  const prototype = Object.getPrototypeOf(value);
  // Works for objects of any window, since each has its own `Object`.
  return prototype === null || Object.getPrototypeOf(prototype) === null;
};

/** Copies records and lists into this page. Other values stay as they are. */
const remade = (value: unknown): unknown => {
  if (Array.isArray(value)) return Array.from(value, remade);
  if (typeof value !== 'object' || value === null || !isPlain(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, held]) => [name, remade(held)]));
};

type Functions = Record<string, unknown>;

/**
 * Wraps operations for other Studio windows. It copies their arguments: a single object from a closed window would keep
 * that window's whole document in memory.
 */
const forWindows = <Given extends Functions>(operations: Given, onCall: (operation: string) => void): Given =>
  Object.fromEntries(
    Object.entries(operations).map(([name, operation]) => [
      name,
      typeof operation !== 'function'
        ? operation
        : (...given: unknown[]) => {
            onCall(name);
            return operation(...given.map(remade));
          },
    ]),
  ) as Given;

/** Only actions are wrapped. Some of the other values are read for every frame. */
const servicesForWindows = (
  runtime: StudioRuntime,
  onCall: (operation: string) => void,
): StudioRuntime['services'] => ({
  ...Object.fromEntries(
    Object.entries(runtime.services as Record<string, { actions?: Functions }>).map(([name, service]) => [
      name,
      service.actions ? { ...service, actions: forWindows(service.actions, onCall) } : service,
    ]),
  ),
  [useWorkspaceLayout.areaName]: forWindows(useWorkspaceLayout.of(runtime), onCall),
});

/** Makes the production available to other Studio windows, until the returned function is called. */
export const shareStudio = ({ runtime, ui }: Pick<SharedStudio, 'runtime' | 'ui'>): (() => void) => {
  let calledAt = Number.NEGATIVE_INFINITY;
  // Dialogs and tools that a press in another window opens appear in the main one, which may be hidden or minimized.
  const comeForward = () => {
    if (performance.now() - calledAt > ANSWERS_WITHIN_MS) return;
    calledAt = Number.NEGATIVE_INFINITY;
    window.varnelo?.windows?.focusOwner?.();
  };
  const noteCall = (operation = '') => {
    calledAt = performance.now();
    // A browser shows its own dialog for screens, in the Studio's tab.
    if (operation === 'openScreenSourcePicker' && !window.varnelo?.desktop) comeForward();
  };
  const dialogs = new MutationObserver((changes) => {
    const added = changes.flatMap(({ addedNodes }) => [...addedNodes]);
    if (added.some((node) => node instanceof Element && node.querySelector(MODAL_DIALOG))) comeForward();
  });
  dialogs.observe(document.body, { childList: true });
  const stopWatching = watch(
    ui.store,
    ({ surface }) => surface,
    (surface) => surface && comeForward(),
  );

  window.varneloStudio = {
    runtime: { store: runtime.store, services: servicesForWindows(runtime, noteCall) },
    ui: forWindows(ui, noteCall),
    dispatch: (name, detail) => {
      noteCall();
      window.dispatchEvent(new CustomEvent(name, { detail: remade(detail) }));
    },
  };
  return () => {
    dialogs.disconnect();
    stopWatching();
    window.varneloStudio = undefined;
  };
};
