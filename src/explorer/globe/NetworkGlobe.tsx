/*
 * Shows a globe drawn on a canvas, with country names laid over it and a line of block news below.
 * The drawing runs outside React: one effect hands it each change of the inputs, another starts it
 * on mounting and stops it on unmounting. Both share refs, and the news hook asks the running
 * globe through them too.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import '../../i18n/en/pages';
import { useT } from '../../i18n/translate';
import { LinkButton } from '../../ui/LinkButton';
import './NetworkGlobe.css';
import { type Globe, type GlobeInputs, runGlobe } from './runGlobe';
import { useNews } from './useNews';

export interface GlobeNode {
  /**
   * Compared with `activeId` to mark the chosen node.
   */
  id: string;
  /** In degrees. Without both, it is not on the globe. */
  lat: number | undefined;
  lon: number | undefined;
  /** The explorer's own. */
  self: boolean;
  country: string;
}

export interface GlobeLabel {
  /** Two letters. */
  code: string;
  /**
   * Name or code may be empty; the other then stands in for it.
   */
  name: string;
  count: number;
  lat: number | undefined;
  lon: number | undefined;
}

export interface GlobeBlock {
  hash: string;
  blue: number;
  txs: number;
}

interface NetworkGlobeProps extends GlobeInputs {
  blocks: readonly GlobeBlock[];
  /** Called with "/blocks/" and a hash. */
  onNavigate: (path: string) => void;
  /** Stands in the line below the globe, in place of its news. */
  children?: ReactNode;
}

/** The nodes of the network, and what they have just made. The texts beside it say the same. */
export default function NetworkGlobe({ nodes, labels, activeId, onHover, onSelect, blocks, onNavigate, children }: NetworkGlobeProps) {
  const t = useT();
  const canvas = useRef<HTMLCanvasElement>(null);
  const names = useRef<HTMLDivElement>(null);
  // Stays empty until the second effect has run, and also if `runGlobe` gives nothing, hence the
  // optional calls.
  const globe = useRef<Globe>(undefined);
  const inputs = useRef<GlobeInputs>(undefined);
  // Must stand before the effect that starts the globe: effects run in order, and that one reads
  // `inputs.current`. On the first pass there is no globe yet, so the inputs are only stored.
  useEffect(() => {
    inputs.current = { nodes, labels, activeId, onHover, onSelect };
    globe.current?.update(inputs.current);
  }, [nodes, labels, activeId, onHover, onSelect]);
  // No dependencies, so that a changed prop updates the globe and does not restart it.
  useEffect(() => {
    const running = runGlobe(canvas.current!, names.current!, inputs.current!);
    globe.current = running;
    return () => running?.stop();
  }, []);

  const line = useRef<HTMLParagraphElement>(null);
  const tag = useNews(blocks, {
    onBlock: () => globe.current?.flash(),
    isSeen: () => globe.current?.isSeen() === true,
    // Hover and keyboard focus both count, so the button does not vanish under whoever is about to
    // press it.
    isHeld: () => line.current?.querySelector('button:is(:hover, :focus)') instanceof Element,
  });
  // Children replace the news unless they are null or undefined. News with a hash becomes a button
  // to its block; other news is plain text.
  return (
    <>
      <div className="globe-stage">
        <canvas ref={canvas} aria-hidden="true" />
        <div ref={names} className="globe-labels" aria-hidden="true">
          {labels.map(({ code, name, count }) => (
            <span key={`${code} ${name}`}>
              <i className="globe-name">{name || code}</i>
              <i className="globe-code">{code || name}</i> <b>{count}</b>
            </span>
          ))}
        </div>
      </div>
      <p ref={line} className="globe-read">
        {children ??
          (tag?.hash ? (
            <>
              <LinkButton
                data-diag="globe-block"
                onClick={() => onNavigate(`/blocks/${encodeURIComponent(tag.hash!)}`)}
              >
                <bdi className="num">{t(tag.text, tag.values)}</bdi>
              </LinkButton>
              <span>{t('networkGlobe.blockInfo')}</span>
            </>
          ) : (
            tag && <span>{t(tag.text, tag.values)}</span>
          ))}
      </p>
    </>
  );
}
