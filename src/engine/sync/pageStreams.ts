// A long way through the gateway's pages: its stretches are fetched side by side, and handed over in order.
import type { Bytes } from '../../ledger/bytes';
import type { PageCursor } from '../engineRecords';
import type { EngineModule } from '../scanEngine';
import type { ChainSources } from './chainSources';
import { runAhead } from './readAhead';

/** So many pages of each stretch may wait to be scanned. */
const PAGES_AHEAD = 4;

export interface Place {
  block: string;
  daa: number;
}

export interface StreamedPage {
  page: Bytes;
  /** On the last page of a stretch: the block where it ends. */
  stop?: string;
}

export class PageStreams {
  readonly #sources: ChainSources;
  readonly #module: EngineModule;

  constructor(sources: ChainSources, module: EngineModule) {
    this.#sources = sources;
    this.#module = module;
  }

  /** The blocks from the first place to the last one. */
  async *through([first, ...ends]: readonly [Place, ...Place[]]): AsyncGenerator<StreamedPage> {
    let from = first;
    const stretches = ends.map((to) => {
      const stretch = runAhead(this.#stretch(from, to), PAGES_AHEAD);
      from = to;
      return stretch;
    });
    for (const stretch of stretches) yield* stretch;
  }

  async *#stretch(from: Place, to: Place): AsyncGenerator<StreamedPage> {
    // Pages of large blocks hold fewer of them, but each brings the end nearer.
    for (let { block, daa } = from; daa < to.daa; ) {
      const page = await this.#sources.page(block);
      const { last, count, reorged } = JSON.parse(this.#module.page_cursor(page)) as PageCursor;
      if (reorged || count === 0) throw new Error('The pages end before their stretch.');
      block = last;
      daa += count;
      if (daa < to.daa) yield { page };
      else if (this.#module.page_index_of(page, to.block) >= 0) yield { page, stop: to.block };
      else throw new Error('The pages miss the end of their stretch.');
    }
  }
}
