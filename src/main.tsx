import './look/index.css';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { StudioApplication } from './StudioApplication';
import { installDialogArrowKeys, installDialogDrag, installIconTooltips } from './ui';

installDialogArrowKeys();
installDialogDrag();
installIconTooltips();

const root = document.getElementById('root');
if (!root) throw new Error('Studio root element was not found.');
createRoot(root).render(
  <StrictMode>
    <StudioApplication />
  </StrictMode>,
);
