/*
 * Tests the globe's parts that need no canvas: the table of land, the camera, the placing of
 * country names, and steering by hand. Steering gets its times as plain numbers, so no clock is
 * involved.
 */
import { describe, expect, test } from 'vitest';
import { cameraOf, discRadius, type Name, placeNames, pointAt, viewOf } from './globeModel';
import { LAND_POINTS } from './landPoints';
import { Steering } from './Steering';

test('land lies on the places of its rows, from Tierra del Fuego northwards', () => {
  expect(LAND_POINTS.slice(0, 5)).toEqual([
    [-54.4, -71.8],
    [-54.4, -69.4],
    [-54.4, -67],
    [-53, -73],
    [-53, -68.3],
  ]);
  // The total and both ends of one row would show a row that is shifted or cut short.
  const equator = LAND_POINTS.filter(([lat]) => lat === 0.2);
  expect([LAND_POINTS.length, equator.length, equator[0], equator.at(-1)]).toEqual([5_569, 55, [0.2, -79.2], [0.2, 128]]);
});

test('the globe first shows the side where the nodes are', () => {
  // Their middle is 40, 10, which must land at the centre of a 500 by 400 stage; -40, -170 is the
  // point exactly opposite.
  const places = [{ lat: 60, lon: 20 }, { lat: 20, lon: 0 }];
  const seen = cameraOf(viewOf(places), 500, 400).see(pointAt(40, 10));
  expect([seen.x, seen.y, seen.facing].map((value) => Math.round(value * 100) / 100)).toEqual([250, 200, 1]);
  const behind = cameraOf(viewOf(places), 500, 400).see(pointAt(-40, -170));
  expect(behind.facing).toBe(-1);
  expect(discRadius(400)).toBeCloseTo(187, 0); // 94% of the stage
});

describe('names of countries', () => {
  const name = (x: number, y: number, count = 1, facing = 1): Name => ({ at: { x, y, z: 1, facing }, half: 30, count });
  // Gives heights in the order of the input, undefined for a name that found no room.
  const rows = (names: Name[], nodes: Name[] = []) =>
    placeNames(names, nodes.map(({ at }) => at), 400, 400).map((place) => place && Math.round(place.y));

  test('stand above their place; where they meet, the smaller ones move up, and the last one goes', () => {
    expect(rows([name(200, 200)])).toEqual([184]);
    // The largest count takes the lowest spot, 184; 5 and 4 follow in steps of 17 pixels, and 1 is
    // dropped.
    expect(rows([1, 9, 4, 5].map((count) => name(200, 200, count)))).toEqual([undefined, 184, 150, 167]);
  });
  test('cover no node, and are not cut off or shown behind', () => {
    expect(rows([name(200, 200)], [name(210, 186)])).toEqual([167]);
    // The first would begin at 20 - 30 = -10, the second would stand above the top edge, and the
    // third is turned too far away.
    expect(rows([name(20, 200), name(200, 10), name(300, 300, 1, 0.2)])).toEqual([undefined, undefined, undefined]);
  });
});

describe('turning by hand', () => {
  const at = (x: number, y: number, timeMs: number) => ({ x, y, timeMs });
  /** Drags it 100 pixels in 100 ms, and lets go after some time. */
  function flick(restMs: number): Steering {
    const hand = new Steering();
    hand.press(at(0, 0, 0));
    // Each step turns 10 / 500 * 5 = 0.1 radians, 1 in all. At 10 radians a second the swing runs
    // into its limit of 9.
    for (let step = 1; step <= 10; step += 1) hand.drag(at(step * 10, 0, step * 10), 500, 500);
    expect(hand.release(100 + restMs)).toBe(false);
    return hand;
  }

  test('it follows the hand, swings on, and comes to rest', () => {
    const hand = flick(20);
    expect(hand.view.yaw).toBeCloseTo(1);
    expect(hand.isSwinging).toBe(true);
    hand.advance(0.05, true);
    // 1 + 9 * 0.05 = 1.45.
    expect(hand.view.yaw).toBeCloseTo(1.45, 1);
    // Three more seconds: the swing shrinks to a fortieth in each, far below the 0.01 that still
    // counts as swinging.
    for (let step = 0; step < 60; step += 1) hand.advance(0.05, true);
    expect(hand.isSwinging).toBe(false);
  });
  test('a hand that rests before it lets go stops it', () => {
    // One millisecond over the 90 allowed.
    expect(flick(91).isSwinging).toBe(false);
  });
  test('it is never tilted over its poles', () => {
    const hand = new Steering();
    hand.press(at(0, 0, 0));
    // Unlimited, this would be 900 / 500 * 3 = 5.4 radians.
    hand.drag(at(0, 900, 10), 500, 500);
    expect(hand.view.pitch).toBe(1.1);
  });
  test('a press that hardly moves is a tap; a second release is none', () => {
    const hand = new Steering();
    hand.press(at(0, 0, 0));
    // 1 + 1 is exactly the 2 pixels that a tap may move.
    hand.drag(at(1, 1, 10), 500, 500);
    expect([hand.release(20), hand.release(20)]).toEqual([true, false]);
  });
  test('left alone it turns slowly, unless it rests', () => {
    const hand = new Steering();
    hand.advance(1, true);
    expect(hand.view.yaw).toBe(0);
    hand.advance(1, false);
    expect(hand.view.yaw).toBeCloseTo(0.06);
  });
});
