/*
 * Checks the id kinds from outside: conversion to and from bare UUIDs, the code and message of
 * each rejection, the options that a definition refuses, and the JSON Schema. The real kinds serve
 * as samples, and throwaway definitions are used where the definition itself must fail.
 */
import { expect, test } from 'vitest';
import { definePrefixedUuidV7Id } from './define-id';
import { IdFactoryError } from './id-errors';
import * as kinds from './kinds';

const { DeviceId, WorkspaceId } = kinds;

/**
 * The third group starts with 4, which marks the version.
 */
const V4 = '0b6f6f0e-6a0c-4c1e-9d5e-2f1a3b4c5d6e';

test('creates version-7 ids that convert to and from the bare UUID', () => {
  const id = WorkspaceId.create();
  // The inner parse lets only a bare version-7 UUID through, so this also proves the version that
  // `create` makes.
  expect(WorkspaceId.fromUuidSchema.parse(WorkspaceId.uuidSchema.parse(WorkspaceId.uuid(id)))).toBe(id);
  expect(DeviceId.is(id)).toBe(false);
  expect(() => WorkspaceId.fromUuid(id)).toThrow('Expected a canonical UUID');
});

test('only the bare-UUID validator demands version 7', () => {
  expect(DeviceId.is(DeviceId.fromUuid(V4))).toBe(true);
  expect(DeviceId.uuidSchema.safeParse(V4).error?.issues).toMatchObject([
    { params: { idErrorCode: 'id.invalid_uuid_version', expectedVersion: 7 } },
  ]);
});

// The last row changes the variant digit from 9 to c, which lies outside the 8, 9, a and b of a
// standard UUID.
test.each([
  [undefined, 'id.invalid_type', 'ID is required'],
  [5, 'id.invalid_type', 'Expected ID to be a string'],
  [`WS_${V4}`, 'id.invalid_prefix', 'Expected ID to start with "ws_"'],
  ['ws_', 'id.missing_uuid', 'Expected ID in the form "ws_<uuidv7>"'],
  ['ws_0123abcd', 'id.invalid_uuid', 'Expected "ws_" followed by a canonical UUID'],
  [`ws_${V4.toUpperCase()}`, 'id.invalid_uuid', 'Expected "ws_" followed by a canonical UUID'],
  [`ws_${V4.replace('9d5e', 'cd5e')}`, 'id.invalid_uuid', 'Expected "ws_" followed by a canonical UUID'],
])('rejects %j', (input, code, message) => {
  expect(WorkspaceId.is(input)).toBe(false);
  expect(WorkspaceId.safeParse(input)).toMatchObject({
    success: false,
    error: { message, details: { code } },
  });
});

// In order: a leading digit, an underscore, 33 characters where 32 is the limit, an example with
// another prefix, and one schema id used twice.
test.each([
  { prefix: '1ab' },
  { prefix: 'a_b' },
  { prefix: 'a'.repeat(33) },
  { prefix: 'a', examples: ['b_1'] },
  { prefix: 'a', schemaId: 's', wireSchemaId: 's' },
])('refuses to define %j', (options) => {
  expect(() => definePrefixedUuidV7Id({ brand: 'TestId', ...options })).toThrow(IdFactoryError);
});

test('describes the wire form', () => {
  expect(DeviceId.jsonSchema()).toMatchObject({
    type: 'string',
    title: 'DeviceId',
    minLength: 40,
    maxLength: 40,
  });
});

test('no two kinds share a prefix', () => {
  // Reads every export of the module, so a new kind is covered as soon as it is exported there.
  const prefixes = Object.values(kinds).map(({ prefix }) => prefix);
  expect(new Set(prefixes).size).toBe(prefixes.length);
});
