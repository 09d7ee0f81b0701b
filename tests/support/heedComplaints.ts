// React and its libraries tell of a fault on the console and go on: the test in which they do so fails.
import { format } from 'node:util';
import { afterEach, expect } from 'vitest';

const complaints: string[] = [];
const print = console.error;

console.error = (...values) => {
  const text = format(...values);
  // Lines of our own log begin with their category, and Node.js warns of many requests under one signal, as no browser does.
  if (!/^(\[|\(node:)/.test(text)) complaints.push(text);
  print(...values);
};

afterEach(() => expect(complaints.splice(0)).toEqual([]));
