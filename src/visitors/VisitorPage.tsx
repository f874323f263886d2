import './visitors.css';
import type { ReactNode } from 'react';
import { WEBSITE_URL } from '../config/outsideAddresses';
import { Wordmark } from '../look/Wordmark';

type VisitorPageProps = { title: string; text: string; aside?: string; children: ReactNode };

/** The frame of the pages that appear where the Studio cannot run. They open no devices and send nothing. */
export const VisitorPage = ({ title, text, aside, children }: VisitorPageProps) => (
  <div className="visitor">
    <header>
      <a href={WEBSITE_URL} aria-label="VarNelo Studio home">
        <Wordmark />
      </a>
      {aside && <p className="legend">{aside}</p>}
    </header>
    <main>
      <h1 className="dialog__title">{title}</h1>
      <p className="note">{text}</p>
      {children}
    </main>
  </div>
);
