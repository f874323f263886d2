/*
 * Starts the gallery page: it installs the shared page behaviour, then draws the gallery into the
 * root element.
 */
import '../look/index.css';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { installPageBehaviour } from '../ui';
import { Gallery } from './Gallery';

installPageBehaviour();

const root = document.getElementById('root');
if (!root) throw new Error('The gallery has no root element.');
createRoot(root).render(
  <StrictMode>
    <Gallery />
  </StrictMode>,
);
