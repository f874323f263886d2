import './look/index.css';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { StudioApplication } from './StudioApplication';

const root = document.getElementById('root');
if (!root) throw new Error('Studio root element was not found.');
createRoot(root).render(
  <StrictMode>
    <StudioApplication />
  </StrictMode>,
);
