/*
 * Starts the Studio: it announces the environment, installs the page behaviour, sets the title on
 * the desktop, waits for the account's storage and then renders the application. A page without a
 * root element stops the start with an error before storage is touched.
 */
import './look/index.css';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { installAccountScopedStorage } from './config/accountStorage';
import { announceEnvironment } from './config/serverEnvironment';
import { detectStudioRuntime } from './config/studioRuntime';
import { StudioApplication } from './StudioApplication';
import { installPageBehaviour } from './ui';

announceEnvironment();
installPageBehaviour();
if (detectStudioRuntime() === 'desktop') document.title = 'VarNelo Vero Desktop';

const root = document.getElementById('root');
if (!root) throw new Error('Studio root element was not found.');
// Before the first render, because components read their preferences when they are created.
await installAccountScopedStorage();
createRoot(root).render(
  <StrictMode>
    <StudioApplication />
  </StrictMode>,
);
