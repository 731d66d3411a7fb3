/*
 * Checks the rules of the mining setup as tables of input and expected result, without a host or a
 * screen. The first table asks whether a setup may start, the second which names a start would
 * install, and the third which URL a pasted host ends up as. The setups build on one startable
 * solo setup and its dual variant, so a row spells out just what differs from them.
 */
import { expect, test } from 'vitest';
import type { ControlConfig } from '../../platform/desktopHostMessages';
import { canStartMining, FIRST_SETUP, installNames, type MiningSetup, missingComponents } from './miningModel';
import { cleanStratumHost, stratumUrlFor } from './stratumUrl';

/**
 * `FIRST_SETUP` lacks nothing but a payout address, so filling that in makes it startable.
 */
const solo: MiningSetup = { ...FIRST_SETUP, payoutAddress: `vesh:${'q'.repeat(80)}` };
const dual: MiningSetup = { ...solo, mode: 'dual', kaspaPayout: `kaspa:${'q'.repeat(61)}` };

// The port rows sit at the edges of the range: 1023 is one below the lowest allowed, 65535 is the
// highest.
test.for([
  [solo, true],
  [{ ...solo, payoutAddress: '' }, false],
  [dual, true],
  [{ ...dual, kaspaPayout: dual.payoutAddress }, false],
  [{ ...solo, veshMode: 'custom', veshNodeAddr: ' ' }, false],
  [{ ...solo, kaspaMode: 'custom', kaspaNodeAddr: '' }, true], // not asked for
  [{ ...dual, kaspaMode: 'custom', kaspaNodeAddr: '' }, false],
  [{ ...solo, stratumPort: '1023' }, false],
  [{ ...solo, stratumPort: '65535' }, true],
  [{ ...solo, stratumPort: '' }, false],
  [{ ...solo, minShareDiff: '1.5' }, true],
  [{ ...solo, minShareDiff: '0' }, false],
  [{ ...solo, minShareDiff: 'many' }, false],
] as const)('%o can start: %s', ([setup, can]) => {
  expect(canStartMining(setup)).toBe(can);
});

// The middle column names just the components that differ from a host where everything is
// installed and current.
test.for([
  [solo, { vesh_node: false, bridge: false }, ['VESH node', 'mining bridge']],
  [solo, { vesh_node_update_available: true, bridge_update_available: true }, ['VESH node update', 'mining bridge update']],
  [{ ...solo, veshMode: 'custom' }, { vesh_node: false }, []],
  [dual, { kaspa_node: false }, ['Kaspa node']],
  [solo, { kaspa_node: false }, []],
] as const)('%o with %o installs %o', ([setup, there, names]) => {
  const none = { vesh_node_update_available: false, bridge_update_available: false };
  // `there` is spread last so that a row can override the defaults.
  const components = { vesh_node: true, bridge: true, kaspa_node: true, vesh_miner: true, ...none, ...there };
  const config = { components } as unknown as ControlConfig;
  expect(installNames(missingComponents(setup, config), config)).toEqual(names);
});

test.for([
  ['miner.example', 'miner.example:5555'],
  ['miner.example:4444', 'miner.example:4444'],
  ['[fd00::1]', '[fd00::1]:5555'],
  ['[fd00::1]:4444', '[fd00::1]:4444'],
  ['fd00::1', '[fd00::1]:5555'],
  [' STRATUM+TCP://miner.example:4444/ ', 'miner.example:4444'],
  ['https://miner.example/', 'miner.example:5555'],
] as const)('miners reach "%s" at %s', ([typed, address]) => {
  expect(stratumUrlFor(cleanStratumHost(typed), '5555')).toBe(`stratum+tcp://${address}`);
});
