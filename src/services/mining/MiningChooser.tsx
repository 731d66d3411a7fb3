// How to mine: chosen before it starts, and fixed until it stops.
import { type ReactNode, useId, useState } from 'react';
import { networkOfAddress } from '../../custody/deviceSeeds';
import '../../i18n/en/pages';
import '../../i18n/en/start';
import { useT } from '../../i18n/translate';
import type { ControlConfig, MiningNode } from '../../platform/desktopHostMessages';
import { LOCAL_KASPA_NODE_ADDR, NODE_ADDR_PLACEHOLDER } from '../../platform/ports';
import { tidyAddress } from '../../stores/paymentText';
import { useIsAddress } from '../../stores/useIsAddress';
import { Button } from '../../ui/Button';
import { ErrorText, Hint, TextArea, TextField } from '../../ui/Field';
import { LinkButton } from '../../ui/LinkButton';
import { RadioRows } from '../../ui/RadioRows';
import { Sheet } from '../../ui/Sheet';
import { Explained } from '../Explained';
import { EndpointField } from './EndpointField';
import { canStartMining, installNames, type MiningSetup, missingComponents } from './miningModel';
import './MiningChooser.css';

/**
 * The sheet keeps no copy of the setup: values come in through `setup`, and edits leave through
 * `onChange`. The owner has to hand the changed setup back, or a field goes on showing its old
 * value.
 */
interface MiningChooserProps {
  setup: MiningSetup;
  /**
   * Gets just the fields that were touched, such as `{ mode: 'dual' }`, so the receiver must merge
   * them into its setup and not replace it.
   */
  onChange: (changes: Partial<MiningSetup>) => void;
  /**
   * Undefined while the host has not been read. Until then nothing is listed as to be installed
   * and the start button stays disabled.
   */
  config: ControlConfig | undefined;
  /** Something runs. */
  busy: boolean;
  /** What a start is doing now. */
  stage: string | undefined;
  /**
   * Empty when there is nothing to tell, and then no error line is drawn.
   */
  error: string;
  onClose: () => void;
  /**
   * Takes no arguments: the owner starts with the setup it holds, which is the one shown here.
   */
  onStart: () => void;
}

/**
 * Solo asks for three steps. Dual adds the Kaspa payout to step 2 and the Kaspa node as step 4,
 * and a node address is asked for just when that node is 'custom'. Fields that are hidden keep
 * their values in `setup`, so switching the mode or node choice back brings them up again.
 */
export function MiningChooser({ setup, onChange, config, busy, stage, error, onClose, onStart }: MiningChooserProps) {
  const t = useT();
  // Folding hides the port and difficulty but does not reset them. Their values live in `setup`
  // and still count in `canStartMining`.
  const [advanced, setAdvanced] = useState(false);
  const dual = setup.mode === 'dual';
  // Compared with `false` on purpose: while the config is undefined, or if the host does not
  // report the flag, dual stays on offer. An explicit `false` takes the row away and shows the
  // hint instead.
  const noDual = config?.dual_mining_supported === false;
  // What is mined to another address is lost.
  const isMistyped = useIsAddress(setup.payoutAddress, networkOfAddress(setup.payoutAddress)) === false;
  // Uses the same `missingComponents` as `startMining`, so the list shown matches what a start
  // with this setup and config would install. With a local node and neither node nor bridge
  // present it holds two names, and the button offers to install and start. With nothing missing
  // it is empty and the button just starts.
  const installs = config ? installNames(missingComponents(setup, config), config) : [];
  // The stage appears twice: on the button for the eye, and in the `role="status"` paragraph so
  // that a screen reader speaks it as it changes. That paragraph stays in place while empty,
  // because a live region is announced reliably only if it was there before its text. The start
  // button needs all of this: nothing busy, a config, an address that is not known to be wrong,
  // and a setup that passes `canStartMining`.
  const foot = (
    <>
      {error && <ErrorText>{error}</ErrorText>}
      <p className="unseen" role="status">
        {stage}
      </p>
      {installs.length > 0 && <p className="note">{t('mining.firstRunInstalls', { list: installs.join(', ') })}</p>}
      <div className="sheet-keys">
        <Button disabled={busy} onClick={onClose}>
          {t('mining.cancel')}
        </Button>
        <Button kind="primary" busy={stage !== undefined} disabled={busy || !config || isMistyped || !canStartMining(setup)} onClick={onStart}>
          {stage ?? t(installs.length > 0 ? 'mining.installStart' : 'mining.startMining')}
        </Button>
      </div>
    </>
  );
  // `locked` follows `busy`, as do the cancel button and the inputs, so the choices cannot be
  // edited while a start works with them.
  return (
    <Sheet scope="mining-start" title={t('mining.chooserTitle')} closeLabel={t('mining.close')} locked={busy} onClose={onClose} foot={foot}>
      <p className="quiet">{t('mining.chooserIntro')}</p>
      <Step number={1} title={t('mining.whatToMine')} note={t('mining.whatToMineNote')}>
        <RadioRows
          label={t('mining.whatToMine')}
          options={[
            { value: 'solo', text: <Explained name={t('mining.veshOnly')} note={t('mining.veshOnlyNote')} /> },
            ...(noDual ? [] : [{ value: 'dual', text: <Explained name={t('mining.tabDual')} note={t('mining.dualNote')} /> } as const]),
          ]}
          value={setup.mode}
          onChange={(mode) => onChange({ mode })}
          disabled={busy}
        />
        {noDual && <Hint>{t('mining.noDualBuild')}</Hint>}
      </Step>
      <Step number={2} title={t('mining.payouts')}>
        <TextArea
          label={t('mining.veshAddress')}
          hint={<p className="hint">{t('mining.payoutsNote')}</p>}
          rows={1}
          placeholder={t('mining.veshPlaceholder')}
          code
          disabled={busy}
          value={setup.payoutAddress}
          onChange={(text) => onChange({ payoutAddress: tidyAddress(text).trim() })}
          error={isMistyped && t('serverError.badRecipient')}
        />
        {dual && (
          <TextArea
            label={t('mining.kaspaAddress')}
            rows={1}
            placeholder={t('mining.kaspaPlaceholder')}
            code
            disabled={busy}
            value={setup.kaspaPayout}
            onChange={(text) => onChange({ kaspaPayout: text.trim() })}
          />
        )}
      </Step>
      <Step number={3} title={t('mining.veshNode')} note={t('mining.veshNodeChooserNote')}>
        <NodeChoice
          label={t('mining.veshNode')}
          notes={[t('mining.runForMeNote'), t('mining.connectMyNodeNote')]}
          value={setup.veshMode}
          onChange={(veshMode) => onChange({ veshMode })}
          disabled={busy}
        />
        {setup.veshMode === 'custom' && (
          <EndpointField
            kind="vesh"
            label={t('mining.veshGrpcHostPort')}
            placeholder={NODE_ADDR_PLACEHOLDER}
            disabled={busy}
            value={setup.veshNodeAddr}
            onChange={(veshNodeAddr) => onChange({ veshNodeAddr })}
          />
        )}
      </Step>
      {dual && (
        <Step number={4} title={t('mining.kaspaNode')} note={t('mining.kaspaNodeChooserNote')}>
          <NodeChoice
            label={t('mining.kaspaNode')}
            notes={[t('mining.kaspaRunForMeNote'), t('mining.kaspaConnectNote')]}
            value={setup.kaspaMode}
            onChange={(kaspaMode) => onChange({ kaspaMode })}
            disabled={busy}
          />
          {setup.kaspaMode === 'custom' && (
            <EndpointField
              kind="kaspa"
              label={t('mining.kaspaGrpcHostPort')}
              placeholder={LOCAL_KASPA_NODE_ADDR}
              disabled={busy}
              value={setup.kaspaNodeAddr}
              onChange={(kaspaNodeAddr) => onChange({ kaspaNodeAddr })}
            />
          )}
        </Step>
      )}
      <span className="helpers">
        <LinkButton aria-expanded={advanced} onClick={() => setAdvanced(!advanced)}>
          {t(advanced ? 'mining.hideAdvanced' : 'mining.advanced')}
        </LinkButton>
      </span>
      {advanced && (
        <>
          <TextField
            label={t('mining.stratumPort')}
            inputMode="numeric"
            disabled={busy}
            value={setup.stratumPort}
            onChange={(stratumPort) => onChange({ stratumPort })}
          />
          <TextField
            label={t('mining.startDifficulty')}
            inputMode="decimal"
            disabled={busy}
            value={setup.minShareDiff}
            onChange={(minShareDiff) => onChange({ minShareDiff })}
          />
        </>
      )}
    </Sheet>
  );
}

/**
 * Ties the section to its heading through `aria-labelledby`, so assistive technology names the
 * group by its title. The number is put out as `data-step` and not as text, so it is not part of
 * that name.
 */
function Step({ number, title, note, children }: { number: number; title: string; note?: string; children: ReactNode }) {
  // Several steps stand on one sheet, and a fixed id would make them all point to the first
  // heading.
  const id = useId();
  return (
    <section className="stack stack-close" aria-labelledby={id}>
      <h3 className="label step" id={id} data-step={number}>
        {title}
      </h3>
      {note && <p className="note">{note}</p>}
      {children}
    </section>
  );
}

/**
 * Shared by the VESH and the Kaspa node: the two differ in label, notes and the field they change,
 * not in the choice itself.
 */
interface NodeChoiceProps {
  label: string;
  /**
   * The order counts: the first note explains 'local', the second 'custom'. Swapped strings would
   * still pass the type check.
   */
  notes: [runForMe: string, connectMine: string];
  value: MiningNode;
  onChange: (value: MiningNode) => void;
  disabled: boolean;
}

/**
 * `notes` is taken out here because it belongs to the options; the label, value, handler and
 * disabled state go on to `RadioRows` as they are.
 */
function NodeChoice({ notes, ...rest }: NodeChoiceProps) {
  const t = useT();
  // `as const` keeps the values as the literals 'local' and 'custom'. Without it they would widen
  // to `string` and no longer fit `MiningNode`.
  const options = [
    { value: 'local', text: <Explained name={t('mining.runForMe')} note={notes[0]} /> },
    { value: 'custom', text: <Explained name={t('mining.connectMyNode')} note={notes[1]} /> },
  ] as const;
  return <RadioRows options={options} {...rest} />;
}
