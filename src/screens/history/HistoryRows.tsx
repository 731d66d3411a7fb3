import { useCallback, useState } from 'react';
import { useHideBalances } from '../../stores/hideBalances';
import { usePrice } from '../../wallet/price';
import { type HistoryEntry, labelOf, nameOf, type OwnWords } from './historyModel';
import { HistoryRowView } from './HistoryRowView';

interface HistoryRowsProps {
  entries: readonly HistoryEntry[];
  words: OwnWords;
  /** Txid of the payment that the eye should find. */
  justSent: string | undefined;
  onOpen: (entry: HistoryEntry) => void;
}

const BLOCK_ROWS = 20;
/** About as high as a row is. */
const ROW_REM = 4.125;

/** Thousands of rows would hold up the page: of those far from view, only the room they take is there. */
export function HistoryRows({ entries, ...rest }: HistoryRowsProps) {
  const blocks = Math.ceil(entries.length / BLOCK_ROWS);
  return Array.from({ length: blocks }, (_, place) => {
    const block = entries.slice(place * BLOCK_ROWS, (place + 1) * BLOCK_ROWS);
    const Kind = place === 0 ? Block : FarBlock;
    return <Kind key={place} entries={block} {...rest} />;
  });
}

function FarBlock(props: HistoryRowsProps) {
  const [farHeight, setFarHeight] = useState<string | undefined>(`${props.entries.length * ROW_REM}rem`);
  const watch = useCallback((element: HTMLDivElement) => {
    const observer = new IntersectionObserver(
      (changes) => {
        const { isIntersecting, boundingClientRect } = changes.at(-1)!;
        // A hidden pane has no height that is worth keeping.
        if (isIntersecting) setFarHeight(undefined);
        else if (boundingClientRect.height > 0) setFarHeight(`${boundingClientRect.height}px`);
      },
      { rootMargin: '1200px 0px' },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={watch} className="history-block" style={{ blockSize: farHeight }}>
      {farHeight === undefined && <Block {...props} />}
    </div>
  );
}

function Block({ entries, words, justSent, onOpen }: HistoryRowsProps) {
  const price = usePrice();
  const hidden = useHideBalances();
  return entries.map((entry) => (
    <HistoryRowView
      key={entry.key}
      entry={entry}
      name={nameOf(words, entry.row)}
      label={labelOf(words, entry.row)}
      price={price}
      hidden={hidden}
      fresh={entry.tx !== undefined && entry.row.txid === justSent}
      onOpen={onOpen}
    />
  ));
}
