// The history as a table for spreadsheets.
import type { HistoryRow } from '../../connection/serviceRecords';
import { feeCoins, labelOf, nameOf, type OwnWords } from './historyModel';

const HEADER = 'kind,amount_vesh,fee_vesh,time_utc,daa_score,counterparty,memo,private_label,txid';

export function historyCsv(rows: readonly HistoryRow[], words: OwnWords): string {
  return [HEADER, ...rows.map((row) => cellsOf(row, words).map(quoted).join(','))].join('\n');
}

function cellsOf(row: HistoryRow, words: OwnWords): string[] {
  const { kind, amountVesh, timestamp, daaScore, recipient = '', memo = '', txid } = row;
  return [
    kind,
    amountVesh.toFixed(8),
    feeCoins(row).toFixed(8),
    timeOf(timestamp),
    String(daaScore ?? 0),
    harmless(nameOf(words, row) || recipient),
    harmless(memo),
    harmless(labelOf(words, row) ?? ''),
    harmless(txid),
  ];
}

const quoted = (cell: string) => `"${cell.replaceAll('"', '""')}"`;

/**
 * Anyone can send us a memo, a service can name any transaction, and a spreadsheet would run "=..." as a formula. Where
 * people write 1,5 it begins a new cell at each semicolon.
 */
const harmless = (text: string) => text.replace(/(^|;)(?=[=+\-@\t\r])/g, "$1'");

/** The service may name a time that no calendar has. */
function timeOf(ms: number): string {
  const time = new Date(ms);
  return ms > 0 && !Number.isNaN(time.getTime()) ? time.toISOString() : '';
}
