import { describe, expect, test } from 'vitest';
import { normalizeAmountInput, trimTrailingZeros } from './amountInput';

describe('an amount as people type it', () => {
  test.for([
    ['1,5', '1.5'],
    ['1.234,56', '1234.56'],
    ['1,234.56', '1234.56'],
    ['1,000,000', '1000000'],
    ['1.000.000', '1000000'],
    ['1,00,000', '100000'],
    ['1,00,000.5', '100000.5'],
    ['12 500,25 VESH', '12500.25'],
    ['0.123456789', '0.12345678'],
    ['1e-9', '0'],
    ['2.5E3', '2500'],
    ['-3e2', ''],
    ['1e30', ''],
    ['-5', '5'],
    ['\u0661\u066b\u0665', '1.5'],
    ['\u06f1\u066c\u06f0\u06f0\u06f0\u066b\u06f5', '1000.5'],
    ['5.', '5.'],
    ['', ''],
    ['ten', ''],
    // A slip of the finger
    ['1.5.', '1.5'],
    ['2,5,', '2.5'],
    ['1,5.', '1.5'],
    ['1.5.2', '1.52'],
    ['1,2345,678', '1.2345678'],
  ])('"%s" is "%s"', ([typed, amount]) => {
    expect(normalizeAmountInput(typed!)).toBe(amount);
  });

  test('never grows when a separator is added behind it', () => {
    for (let tried = 0; tried < 2_000; tried += 1) {
      const typed = Array.from({ length: 1 + Math.floor(Math.random() * 9) }, () => '0123456789.,'[Math.floor(Math.random() * 12)]).join('');
      const read = (text: string) => Number(normalizeAmountInput(text)) || 0;
      const before = read(typed);
      for (const separator of '.,') {
        const after = read(typed + separator);
        // "1,234" has a decimal comma, "1,234." has a thousands separator.
        expect(after <= before || /^\d{1,3}([.,]\d{3})$/.test(typed), `${typed} and ${typed}${separator}`).toBe(true);
      }
    }
  });
});

test.for([
  ['1.500', '1.5'],
  ['10.0', '10'],
  ['100', '100'],
])('%s is shown as %s', ([text, shown]) => {
  expect(trimTrailingZeros(text!)).toBe(shown);
});
