/*
 * Takes a whole number from a form field, checks it while it is typed and hands it to the autoLock
 * module on submit. The field's text is local state, seeded from the stored value at the first
 * render only. The stored value itself is read anew at each render, and the button and the
 * confirmation compare or show that reading.
 */
import { type FormEvent, useState } from 'react';
import { APP_LOCK_DEFAULT_AFTER_S, APP_LOCK_MAX_AFTER_S, appLockAfter, setAppLockAfter } from '../../custody/autoLock';
import '../../i18n/en/app-send';
import { useT } from '../../i18n/translate';
import { Button } from '../../ui/Button';
import { Hint, TextField } from '../../ui/Field';

/** For how long the app may lie untouched before it locks itself. */
export function LockAfterSetting() {
  const t = useT();
  const stored = appLockAfter()?.toString() ?? '';
  const [text, setText] = useState(stored);
  const [saved, setSaved] = useState(false);
  const typed = text.trim();
  // Number('') is 0, so an empty field passes; a sign, a decimal point or a letter fails the
  // digits test.
  const isValid = /^\d*$/.test(typed) && Number(typed) <= APP_LOCK_MAX_AFTER_S;

  function save(event: FormEvent): void {
    event.preventDefault();
    // The text is tested, not the number: '0' is a non-empty string and goes on as 0, while an
    // empty field passes undefined.
    setAppLockAfter(typed ? Number(typed) : undefined);
    setSaved(true);
  }

  return (
    <form className="stack" onSubmit={save}>
      <TextField
        label={t('appLockSetting.lockAfterLabel')}
        inputMode="numeric"
        placeholder={String(APP_LOCK_DEFAULT_AFTER_S)}
        value={text}
        onChange={(next) => {
          setText(next);
          setSaved(false);
        }}
        hint={<Hint>{t('appLockSetting.lockAfterHint', { n: APP_LOCK_DEFAULT_AFTER_S })}</Hint>}
        error={!isValid && t('appLockSetting.lockAfterBad', { max: APP_LOCK_MAX_AFTER_S })}
      />
      <Button type="submit" disabled={!isValid || typed === stored}>
        {t('appLockSetting.lockAfterSave')}
      </Button>
      <div role="status">
        {saved && (
          <Hint tone="ok">
            {stored
              ? t('appLockSetting.lockAfterSaved', { n: Number(stored) })
              : t('appLockSetting.lockAfterSavedDefault', { n: APP_LOCK_DEFAULT_AFTER_S })}
          </Hint>
        )}
      </div>
    </form>
  );
}
