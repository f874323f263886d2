import { createContext, type ReactNode, useContext } from 'react';
import { type Store, useStore } from '../../store';
import type { StudioState } from './state';

/** What the components of a window can reach: the state, and the service of each area by its name. */
export type StudioRuntime = { store: Store<StudioState>; services: Readonly<Record<string, unknown>> };

const RuntimeContext = createContext<StudioRuntime | undefined>(undefined);

export const StudioRuntimeProvider = ({ runtime, children }: { runtime: StudioRuntime; children: ReactNode }) => (
  <RuntimeContext value={runtime}>{children}</RuntimeContext>
);

const useRuntime = (): StudioRuntime => {
  const runtime = useContext(RuntimeContext);
  if (!runtime) throw new Error('The Studio was read outside of StudioRuntimeProvider.');
  return runtime;
};

/** For event handlers. Rendering reads the state with `useStudio`. */
export const useStudioStore = (): Store<StudioState> => useRuntime().store;

/** Renders again only when the selected value has changed. */
export const useStudio = <Selected,>(select: (state: StudioState) => Selected): Selected =>
  useStore(useStudioStore(), select);

/**
 * Makes the door of an area: the hook with which components get its service. They, and other Studio windows, call the
 * operations in the service's `actions`.
 */
export const createArea = <Service,>(areaName: string) => {
  const of = ({ services }: StudioRuntime): Service => {
    if (!Object.hasOwn(services, areaName)) throw new Error(`This Studio has no ${areaName}.`);
    return services[areaName] as Service;
  };
  // biome-ignore lint/correctness/noComponentHookFactories: each area makes its own once, at the level of its module.
  const useService = (): Service => of(useRuntime());
  return Object.assign(useService, { areaName, of });
};
export type Area<Service> = ReturnType<typeof createArea<Service>>;

/** A call of an area's action from a component, a window or a shortcut. Calls between services are not reported. */
export type Press = {
  areaName: string;
  action: string;
  given: readonly unknown[];
  /** Set once the action has finished, which may take minutes. An action that failed never has it. */
  answered?: { answer: unknown };
  before: StudioState;
};

type Operations = Record<string, unknown>;

/** Holds the services of one Studio, and ends them in the reverse order. */
export const createRuntime = (store: Store<StudioState>, hear: (press: Press) => void = () => {}) => {
  const heard = (areaName: string, actions: Operations): Operations =>
    Object.fromEntries(
      Object.entries(actions).map(([action, operation]) => [
        action,
        typeof operation !== 'function'
          ? operation
          : (...given: unknown[]) => {
              const before = store.getState();
              const press = { areaName, action, given, before };
              const tell = (answer: unknown) => {
                hear({ ...press, answered: { answer } });
                return answer;
              };
              hear(press);
              const answer = operation(...given);
              return answer instanceof Promise ? answer.then(tell) : tell(answer);
            },
      ]),
    );

  const services: Record<string, unknown> = {};
  const ends: (() => void)[] = [];
  return {
    store,
    services,
    /** Makes a service available to components. Its `dispose` is called at the end. */
    open: <Service extends object>(area: Area<Service>, service: Service & { dispose?: () => void }): Service => {
      if (Object.hasOwn(services, area.areaName)) throw new Error(`Two areas are named ${area.areaName}.`);
      const { actions } = service as { actions?: Operations };
      services[area.areaName] = actions ? { ...service, actions: heard(area.areaName, actions) } : service;
      if (service.dispose) ends.push(service.dispose);
      return service;
    },
    /** For a service that components do not use. */
    atEnd: (end: () => void) => void ends.push(end),
    dispose: () => {
      for (const end of ends.toReversed()) end();
    },
  };
};
