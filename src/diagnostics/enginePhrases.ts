// Measurements in the engine's log. Its phrases are a format: one that changes there loses its measurement here.
import type { Fields } from '../platform/scrub';

export interface Measurement {
  event: string;
  fields: Fields;
}

/** In <…>: a whole number (n), a decimal (d), a duration (t) or the rest (r), and the field that takes it. */
const PHRASES: readonly [event: string, phrase: string, fields?: Fields][] = [
  [
    'scan_cost',
    'scan cost so far: decrypt <n decrypt_ms> ms (<n decrypt_pct>%) over <n actions> actions = <d us_per_action> us/action | tree <n tree_ms> ms (<n tree_pct>%) over <n leaves> leaves = <d us_per_leaf> us/leaf',
  ],
  [
    'tree_split',
    'tree split: mirror <n mirror_ms> ms (<d mirror_us_per_leaf> us/leaf<any>| subtree cache <n subtree_ms> ms (<d subtree_us_per_leaf> us/leaf',
  ],
  [
    'page_pipeline',
    'page pipeline: fetch <n fetch_ms> ms (<d fetch_ms_per_page> ms/page) | ingest <n ingest_ms> ms (<d ingest_ms_per_page> ms/page) | <n pages> pages -> fetch is <n fetch_pct>%',
  ],
  ['page_contents', 'page contents: <n actions> actions over <n pages> pages = <d actions_per_page> actions/page'],
  ['engine_timing', 'prepare: Halo2 proof took <t ms>', { what: 'halo2_proof' }],
  ['engine_timing', 'send: tx <n part>/<n parts> proven in <t ms>', { what: 'send_tx_proven' }],
  ['engine_timing', 'leaf-stream decoded in <t ms>', { what: 'leaf_stream_decode' }],
  ['engine_timing', 'Orchard proving key ready in <t ms>', { what: 'proving_key' }],
  ['engine_timing', 'spend-ready in <t ms> (<n leaves> leaves', { what: 'spend_ready' }],
  ['engine_timing', 'witness_path_at(note@<n>) took <t ms>', { what: 'witness_fallback' }],
  ['page_timeout', 'wallet sync page timed out after <t after_ms>'],
  ['checkpoint', 'checkpoint on request: saved <n saved>/<n total> wallet(s), preserving <n blocks> block'],
  ['release_memory', 'release_memory: dropped <n leaves> decoded leaves'],
  [
    'chain_file_segment',
    'chain files: segment <n segment> ready: <n blocks> blocks, <n kb> KB, <n ms> ms (<n session_mb> MB downloaded this session, <n pages> pages served from files)',
  ],
  ['chain_file_refetch', 'chain files: segment <n segment> fetched <n times> times this session (<n session_mb> MB'],
  ['chain_files_verified', "chain files verified: the tree built from them equals the node's"],
  ['chain_files_disabled', 'chain files DISABLED: <r why>'],
  ['almanac_start', 'starting from the frontier almanac at daa <n daa> (tree position <n position>)'],
];

const FORMS: Record<string, string> = { n: '\\d+', d: '[\\d.]+', t: '[\\d.]+\\p{L}+', r: '.*' };

const rules = PHRASES.map(([event, phrase, fields]) => {
  const named: { name: string; form: string }[] = [];
  const pattern = phrase
    .replace(/[.*+?^${}()|[\]\\/]/g, '\\$&')
    .replace('<any>', '[^|]*')
    .replace(/<(\w)(?: (\w+))?>/g, (_, form: string, name?: string) => {
      if (!name) return FORMS[form]!;
      named.push({ name, form });
      return `(${FORMS[form]})`;
    });
  return { event, fields, named, pattern: new RegExp(pattern, 'u') };
});

export function matchEngineLogPattern(message: string): Measurement | undefined {
  for (const { event, fields, named, pattern } of rules) {
    const found = pattern.exec(message);
    if (!found) continue;
    const measured = named.map(({ name, form }, place) => [name, valueOf(found[place + 1]!, form)]);
    return { event, fields: { ...fields, ...Object.fromEntries(measured) } };
  }
  return stageStats(message);
}

function valueOf(text: string, form: string): string | number | undefined {
  if (form === 'r') return text.slice(0, 200);
  return form === 't' ? durationToMs(text) : finite(text);
}

const MS_IN: Record<string, number> = { ns: 1e-6, 'µs': 1e-3, 'μs': 1e-3, us: 1e-3, ms: 1, s: 1_000 };

/** "2.5s" is 2500; undefined in units that the engine does not use. */
function durationToMs(text: string): number | undefined {
  const [, number = '', unit = ''] = /^([\d.]+)(.*)$/.exec(text) ?? [];
  return finite(String(Number(number) * (MS_IN[unit] ?? NaN)));
}

function finite(text: string): number | undefined {
  return Number.isFinite(Number(text)) ? Number(text) : undefined;
}

/** "scan_stats v=3 tok=abc leaves=100" */
function stageStats(message: string): Measurement | undefined {
  const [, kind, items = ''] = /^(scan_stats|ckpt_load) (v=\d+(?: [a-z_]+=\S+)*)$/.exec(message) ?? [];
  if (!kind) return undefined;
  const measured = items.split(' ').map((item) => {
    const [name = '', value = ''] = item.split(/=(.*)/);
    return [name, name === 'tok' ? value : finite(value)];
  });
  return { event: 'stage_stats', fields: { kind, ...Object.fromEntries(measured) } };
}
